/*
 * Holds `useEscapeClose` to its layout effect: a listener added in a later effect could miss an
 * Escape sent as soon as the dialog shows.
 */
import { expect, test, vi } from 'vitest'
import { whenSeen } from '#tools/testing/whenSeen.ts'
import { useEscapeClose } from './useEscapeClose.ts'

test('Escape closes an overlay as soon as it can be seen', async () => {
  const onEscape = vi.fn()
  function Overlay() {
    useEscapeClose(onEscape)
    return <dialog open />
  }
  await whenSeen(<Overlay />, () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' })))
  expect(onEscape).toHaveBeenCalledOnce()
})
