local x = 0
for i = 1, 20000000 do x = math.abs(i) end
