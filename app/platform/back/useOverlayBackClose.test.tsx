/*
 * Checks that the hook has written its history entry when the overlay is first seen, which an
 * effect after painting could miss.
 */
import { expect, test } from 'vitest'
import { whenSeen } from '#tools/testing/whenSeen.ts'
import { useOverlayBackClose } from './useOverlayBackClose.ts'

function Overlay() {
  useOverlayBackClose(true, () => {})
  return <dialog open />
}

test('an overlay has its history entry by the time it can be seen', async () => {
  expect(await whenSeen(<Overlay />, () => history.state as unknown)).toMatchObject({ __ksOverlay: 'overlay-1' })
})
