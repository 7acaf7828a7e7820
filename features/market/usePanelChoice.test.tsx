/*
 * Checks that one mounted hook keeps a separate choice for each name, as its market changes there
 * and back.
 */
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { usePanelChoice } from './usePanelChoice.ts'

test('a screen that changes its market shows what was chosen there, and keeps the other market’s choice', async () => {
  // The first render passes no market, so the default makes it HK.
  const { result, rerender, act } = await renderHook((market: string | undefined = 'HK') =>
    usePanelChoice(`boards of ${market}`, 'industries'),
  )
  await act(() => result.current[1]('concepts'))
  const shown = [result.current[0]]
  for (const market of ['US', 'HK']) {
    await rerender(market)
    shown.push(result.current[0])
  }
  expect(shown).toEqual(['concepts', 'industries', 'concepts'])
})
