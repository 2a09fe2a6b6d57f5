local n = 0
for i = 1, 200000000 do n = n + i end
