for i = 1, 300000000 do end
