-- 100,000 elements in four lists, 100 times
local sum = 0
for round = 1, 400 do
    local list = {}
    for i = 1, 25000 do list[i] = i end
    for i = 1, 25000 do sum = sum + list[i] end
end
