/*
 * Runs short scripts and compares the first output each one leaves with the looks its arguments
 * should give. A second group hands oversized, cyclic and too deeply nested results to
 * `guardPineResultPayload` and expects the exact message of each refusal.
 */
import { expect, test } from 'vitest'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { guardPineResultPayload } from './guardPineResultPayload.ts'

test.each([
  [
    'plot(close)',
    { title: 'Plot', color: '#2962FF', linewidth: 1, style: 'line', hidden: undefined, histbaseExplicit: undefined },
  ],
  [
    'plot(close, "A", na, 3, plot.style_areabr, false, 50)',
    { color: '#2962ff', linewidth: 3, style: 'area', histbase: 50, histbaseExplicit: true },
  ],
  [
    'plot(series = close, display = display.data_window, force_overlay = true, linestyle = hline.style_dotted, transp = 50)',
    { hidden: true, forceOverlay: true, linestyle: 'dotted' },
  ],
  ['plotshape(true, "买")', { style: 'circle', location: 'abovebar', size: 'normal', text: '买' }],
  [
    'plotshape(true, "A", shape.labelup, location.belowbar, color.red, size.tiny, na, color.white, force_overlay = true)',
    { style: 'labelup', location: 'belowbar', size: 'tiny', text: undefined, textcolor: '#FFFFFF', forceOverlay: true },
  ],
  ['plotchar(true, "A", "★", size = size.huge)', { style: 'labelup', text: '★', size: 'huge' }],
  ['plotarrow(1, force_overlay = true)', { style: 'arrowup', location: 'belowbar', size: 'small', forceOverlay: true }],
  [
    'plotcandle(open, high, low, close, color = color.red, bordercolor = color.blue, force_overlay = true)',
    {
      barStyle: 'candle',
      wickColors: Array(6).fill('#FF5252'),
      borderColors: Array(6).fill('#2196F3'),
      forceOverlay: true,
    },
  ],
  ['plotbar(open, high, low, close, force_overlay = true)', { barStyle: 'ohlc', title: 'Bar', forceOverlay: true }],
  ['bgcolor(color.red, "Title", force_overlay = true)', { colors: Array(6).fill('#FF5252'), forceOverlay: true }],
  ['hline(70)', { price: 70, title: 'HLine', color: '#787b86', linestyle: 'dashed', linewidth: 1 }],
  ['fill(hline(70), hline(30), color.red, "Title", opacity = 2)', { color: '#FF5252', opacity: 1 }],
])('%s', (source, looks) => {
  const { fills, plots, shapes, plotCandles = [], bgcolors, hlines } = runScript(source)
  // Fills are spread first because the `fill` case also leaves two hlines, which would otherwise
  // be the output compared. `toMatchObject` lets a row list just the fields it cares about.
  expect([...fills, ...plots, ...shapes, ...plotCandles, ...bgcolors, ...hlines][0]).toMatchObject(looks)
})

/**
 * `nested(64)` wraps an empty object 64 times, which makes 65 objects in all.
 */
const nested = (levels: number): object => (levels === 0 ? {} : { inner: nested(levels - 1) })
const ring: object[] = []
// The cycle runs through a Map's value, so a guard that walked plain arrays and objects alone
// would miss it.
ring.push(new Map([['self', ring]]))

// `fill` repeats one inner array, so memory holds a single string while the guard counts every
// occurrence: 1501 × 100,000 = 150,100,000. The expected message also shows that a repeated
// reference is not taken for a cycle.
test.each([
  {
    name: 'too much text',
    result: Array(1501).fill(['a'.repeat(100_000)]),
    message: '脚本结果字符串载荷超过上限 150000000（请求 150100000）',
  },
  { name: 'a cycle', result: ring, message: '脚本结果包含循环对象，无法安全传输' },
  { name: 'too many levels', result: nested(64), message: '脚本结果嵌套超过上限 64' },
])('a result with $name is refused', ({ result, message }) => {
  expect(() => guardPineResultPayload(result)).toThrow(message)
})
