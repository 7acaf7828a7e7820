/*
 * Measures three interactions in the browser: typing in the indicator search, the MACD parameter
 * search, and moving a slider on a chart with many bars. The benchmarks run one after another, so
 * that none disturbs another's timing. Each hands `compareSpeed` the real code and a simpler
 * baseline that does comparable work, together with a goal. The optimizer benchmark also reports
 * the longest stretch for which the main thread was busy.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { mountChart } from '#chart/host/mountChart.testing.tsx'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { computeEntry, showEntries } from '#chart/indicators/computeEntry.testing.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { compareSpeed, reportFigure } from '#tools/testing/compareSpeed.ts'
import { runIndicatorOptimization } from './optimizer/runIndicatorOptimization.ts'
import { IndicatorModal } from './picker/IndicatorModal.tsx'
import { listBuiltinItems } from './picker/indicatorSections.ts'

/**
 * Types three letters and deletes them again. Each text differs from the one before, also when a
 * run starts over after the empty one, since React raises no change for an equal value.
 */
const KEYSTROKES = ['m', 'ma', 'mac', 'ma', 'm', '']
const nextFrame = () => new Promise(requestAnimationFrame)

await speak('en')
await benchSearch()
await benchOptimizer()
await benchSlider()

async function benchSearch(): Promise<void> {
  const items = listBuiltinItems()
  function PlainList() {
    const [text, setText] = useState('')
    return (
      <div id="plain" style={{ height: 500, overflow: 'auto' }}>
        <input value={text} onChange={(event) => setText(event.target.value)} />
        {items
          .filter(({ type, label, desc }) => `${type} ${label} ${desc}`.toLowerCase().includes(text))
          .map(({ type, label, desc }) => (
            <div key={type}>
              <button type="button">☆</button> <b>{label}</b> {type} <p>{desc}</p>
            </div>
          ))}
      </div>
    )
  }
  // Both lists stay mounted in one root, and the selector decides which of them is typed into.
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const ignore = () => {}
  flushSync(() =>
    root.render([
      <PlainList key="plain" />,
      <IndicatorModal key="ours" isOpen onClose={ignore} setEditingIndicator={ignore} />,
    ]),
  )
  await nextFrame()
  const typeInto = (selector: string) => () => {
    const input = document.querySelector(selector)!
    for (const text of KEYSTROKES) {
      // React watches the element's own `value`, so the prototype's is set.
      Reflect.set(HTMLInputElement.prototype, 'value', text, input)
      // `flushSync` makes React render before the dispatch is over, and reading the rectangle then
      // forces the layout, so both are part of the measured time.
      flushSync(() => input.dispatchEvent(new Event('input', { bubbles: true })))
      input.getBoundingClientRect()
    }
  }
  await compareSpeed({
    name: 'six keystrokes in the search, until laid out, against a plain filtered list',
    goal: 2,
    subject: typeInto('.indicator-modal input'),
    baseline: typeInto('#plain input'),
  })
  root.unmount()
}

async function benchOptimizer(): Promise<void> {
  const bars = randomWalk(500)
  const { close } = bars
  // Scores one MACD candidate in a single pass without arrays. The averages start at the first
  // close, and a period of 9 weighs each new value by 2 / 10.
  function score(fast: number, slow: number, signal: number): number {
    let [fastEma, slowEma, signalEma, held, sum, squares] = [close[0]!, close[0]!, 0, 0, 0, 0]
    for (let i = 1; i < close.length; i++) {
      // Uses the position taken at the previous bar. Were `held` updated first, the score would
      // know the move it is paid for.
      const earned = (close[i]! / close[i - 1]! - 1) * held
      sum += earned
      squares += earned * earned
      fastEma += ((close[i]! - fastEma) * 2) / (fast + 1)
      slowEma += ((close[i]! - slowEma) * 2) / (slow + 1)
      signalEma += ((fastEma - slowEma - signalEma) * 2) / (signal + 1)
      held = fastEma - slowEma >= signalEma ? 1 : -1
    }
    // Equals the mean return over its standard deviation, times the root of the bar count.
    return sum / Math.sqrt(squares - (sum * sum) / close.length)
  }
  const subject = () => runIndicatorOptimization('MACD', bars, {})
  await compareSpeed({
    name: 'the MACD search, against a bare loop over its 768 candidates',
    goal: 3,
    subject,
    baseline() {
      let best = -Infinity
      // The bits of `k` pick the candidate: the lowest three give fast 6 to 20, the next three
      // signal 5 to 12, and the rest slow 22 to 44. So k = 100 means fast 14, slow 24 and signal
      // 9, and 8 × 8 × 12 makes 768.
      for (let k = 0; k < 768; k++) best = Math.max(best, score(6 + 2 * (k & 7), 22 + 2 * (k >> 6), 5 + ((k >> 3) & 7)))
      return best
    },
  })

  let [last, longestMs] = [performance.now(), 0]
  // The right side is evaluated before the assignment, so `last` still holds the time of the
  // previous tick there. The timer can't fire while a task runs, so a long task shows as a long
  // gap.
  const noteTask = () => ([last, longestMs] = [performance.now(), Math.max(longestMs, performance.now() - last)])
  const timer = setInterval(noteTask)
  await subject()
  // Counts the stretch since the last tick, which would otherwise be lost.
  noteTask()
  clearInterval(timer)
  reportFigure({ name: 'its longest task', value: longestMs, goal: 16, unit: 'ms' })
}

async function benchSlider(): Promise<void> {
  const { controller } = await mountChart(generateBars({ count: 100_000 }))
  // Bound before the method is replaced below, as the replacement calls it.
  const show = controller.setAllIndicators.bind(controller)
  const seen = new WeakSet<object>()
  let onResult = () => {}
  const setAllIndicators: typeof show = (overlays, panels) => {
    show(overlays, panels)
    const [first] = overlays
    const [values] = Object.values(first && 'result' in first ? first.result.values : {})
    // The chart may be given the same result again. Only values not seen before end the wait, and
    // the weak set doesn't keep old results in memory.
    if (!values || seen.has(values)) return
    seen.add(values)
    onResult()
  }
  Object.defineProperty(controller, 'setAllIndicators', { value: setAllIndicators })
  const untilShown = (change: () => void) =>
    new Promise<void>((resolve) => {
      // Set before the change is made, because the result may arrive while `change` still runs.
      onResult = resolve
      change()
    }).then(nextFrame)
  // Puts SMA on the chart before anything is timed, so that the steps only update it.
  await untilShown(() => useAppStore.getState().addIndicator(createIndicatorInstance('SMA')))

  let step = 0
  // Subject and baseline share the counter, so successive steps never ask for the same period. It
  // runs from 21 to 500 and then starts over.
  const nextParams = () => ({ params: { period: 21 + (step++ % 480) } })
  await compareSpeed({
    name: 'a slider step on SMA with 100,000 bars, until its frame, against computing and drawing it',
    goal: 1.5,
    subject: () => untilShown(() => useAppStore.getState().updateIndicator('SMA', nextParams())),
    baseline: () =>
      untilShown(() =>
        showEntries(controller, [computeEntry('SMA', controller.getViewport().getAllCandles(), nextParams())]),
      ),
  })
}
