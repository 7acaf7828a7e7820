/*
 * Runs a script that logs on 300 bars and has two mistakes, and checks which lines reach the
 * console.
 */
import { expect, test } from 'vitest'
import { readText } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { testEngine } from '#pine/samples/runScript.testing.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import { consoleLinesOf } from './engineWarnings.ts'

test("a script that logs on every bar doesn't push the engine's warnings out of the console", async () => {
  await speak('en')
  const source = 'log.info(str.tostring(bar_index))\nplot(clsoe)\nfor x in close\n    log.warning("never")'
  const { logs } = testEngine.execute(source, barsOf(Array(300).fill(1)))
  const messages = consoleLinesOf(logs).map(({ message }) => readText(message))
  // The 203 lines are the notice of the cut, 200 script lines and two engine warnings. `bar_index`
  // runs from 0 to 299, so the oldest line kept says 100.
  expect({ count: messages.length, first: messages.slice(0, 2), last: messages.slice(-2) }).toEqual({
    count: 203,
    first: ['Only the last 200 lines are shown', '100'],
    last: ['Line 2: Unknown name: clsoe', 'Line 3: for...in needs an array'],
  })
})
