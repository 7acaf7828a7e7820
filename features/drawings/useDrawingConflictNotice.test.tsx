/*
 * Steps the drawings store through a chain of conflicts and reads the notice from the toast store;
 * later outcomes rest on what was closed before.
 */
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { closeToast, toastStore } from '#app/kit/toast/toastStore.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { useDrawingConflictNotice } from './useDrawingConflictNotice.ts'

test('the notice of drawings in conflict stays until it is closed, and returns only for a further instrument', async () => {
  const { act } = await renderHook(useDrawingConflictNotice)
  const noticeAt = async (...drawingSyncConflicts: string[]) => {
    await act(() => useDrawingsStore.setState({ drawingSyncConflicts }))
    // A dismissed toast can still be listed while it closes, so it must not count as the notice.
    return toastStore.getState().toasts.find(({ isClosing }) => !isClosing)
  }
  expect(await noticeAt('AAPL')).toMatchObject({ duration: 0 })
  closeToast((await noticeAt('AAPL', 'MSFT'))!.id, 'manual')
  // The close covered AAPL and MSFT, so with MSFT alone left nothing is new.
  expect(await noticeAt('MSFT')).toBeUndefined()
  expect(await noticeAt('MSFT', 'NVDA')).toBeDefined()
  expect(await noticeAt()).toBeUndefined()
})
