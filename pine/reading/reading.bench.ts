/*
 * Times the analysis of a generated script against parsing the same text alone.
 */
import { analyzePineCompatibility } from '#pine/engine/analyzePineCompatibility.ts'
import { PineParser } from '#pine/syntax/PineParser.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'

const BLOCK = `
average{n} = ta.sma(close, 20 + {n})
isUp{n} = close > average{n} and volume > volume[1]
f{n}(src, length) =>
    sum = 0.0
    for i = 0 to length - 1
        sum += src[i] * (length - i)
    sum / length
if isUp{n}
    line.new(bar_index - 1, low, bar_index, high, color = color.new(color.green, 20))
plot(isUp{n} ? f{n}(average{n}, 5) : na, "Block {n}", color.red)`
/**
 * The number makes the names of each block its own, so nothing is declared twice. A block has ten
 * lines, and 200 of them make the 2,000.
 */
const source = Array.from({ length: 200 }, (_, index) => BLOCK.replaceAll('{n}', String(index))).join('')

await compareSpeed({
  name: 'the analysis of 2,000 lines, against parsing them',
  goal: 1.5,
  subject: () => analyzePineCompatibility(source),
  baseline: () => new PineParser().parse(source),
})
