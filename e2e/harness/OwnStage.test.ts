/*
 * Asks for sixty frames through both the page's replaced function and the browser's own. The
 * page's request comes first, so its callback must have run when the browser's frame arrives.
 */
import { expect, test } from 'vitest'
import { OwnStage } from './OwnStage.ts'

test('a page whose time is set keeps step with the frames of its browser', async () => {
  const stage = await OwnStage.open({ timeMs: Date.parse('2026-03-03T10:00+08:00') })
  const page = await stage.openProduct()
  const missed = await page.evaluate(async () => {
    let count = 0
    for (let frame = 0; frame < 60; frame++) {
      let hasRun = false
      requestAnimationFrame(() => (hasRun = true))
      await new Promise(__pwClock!.builtins.requestAnimationFrame)
      if (!hasRun) count++
    }
    return count
  })
  expect(missed).toBe(0)
})
