/*
 * Checks which element the back gesture acts on, by recording the clicks and key presses that
 * reach the container. It needs a real browser, since the choice depends on layout boxes and
 * computed styles.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { closeTopMobileOverlay } from './closeTopMobileOverlay.ts'

const PAGE = '<div class="m2-fullscreen"><button id="page" class="m2-fullscreen__back">b</button></div>'

// In the last case the disabled button is passed over, and the page beneath is not tried instead:
// the dialog itself receives the key.
test.each([
  { name: 'nothing is open', html: '<div role="dialog" hidden></div>', got: [] },
  {
    name: 'a sheet lies on a page',
    html: `${PAGE}<div class="m-sheet--open"><button id="sheet" class="m-sheet__dismiss">x</button></div>`,
    got: ['click sheet'],
  },
  {
    name: 'a dialog speaks English',
    html: '<div role="dialog"><button id="x" class="ks-dialog__close" aria-label="Close">x</button></div>',
    got: ['click x'],
  },
  {
    name: 'a dialog has no usable control',
    html: `${PAGE}<div id="dialog" role="dialog"><button disabled aria-label="关闭">x</button></div>`,
    got: ['keydown dialog'],
  },
])('the back gesture when $name', async ({ html, got }) => {
  const events: string[] = []
  const { container } = await render(<div dangerouslySetInnerHTML={{ __html: html }} />)
  for (const type of ['click', 'keydown'])
    container.addEventListener(type, ({ target }) => events.push(`${type} ${(target as Element).id}`))
  // The call stands first so that it has filled `events` before the comparison.
  expect([closeTopMobileOverlay(), events]).toEqual([got.length > 0, got])
})
