local names, x = {}, 1
for i = 1, 32767 do
    x = (x * 1103 + 12345) % 65536
    names[i] = "participant " .. x
end
for round = 1, 20 do
    table.sort(table.move(names, 1, #names, 1, {}))
end
