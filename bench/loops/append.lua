for round = 1, 20 do
    local s = ""
    for i = 1, 30000 do s = s .. "x" end
end
