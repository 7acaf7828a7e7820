/*
 * Checks that the desktop font is switched on and announced only when each weight has loaded.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { loadDesktopFont, onFontsChanged } from './fonts.ts'

test.each([
  { name: 'the desktop font is announced when it is whole', missing: 'none', font: 'harmonyos-sans-sc' },
  { name: 'one missing weight keeps the old font', missing: '500', font: undefined },
])('$name', async ({ missing, font }) => {
  const root = document.createElement('div')
  const heard = vi.fn()
  onTestFinished(onFontsChanged(heard))
  // The request starts with the weight, so '500' leaves just that load empty, though fulfilled,
  // and 'none' matches no weight.
  const load = async (asked: string) => (asked.startsWith(missing) ? [] : [new FontFace('Any', 'local(Any)')])
  expect(await loadDesktopFont(root, { load })).toBe(font !== undefined)
  expect(root.dataset['desktopFont']).toBe(font)
  expect(heard).toHaveBeenCalledTimes(font ? 1 : 0)
})
