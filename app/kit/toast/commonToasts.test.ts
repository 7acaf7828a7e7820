/*
 * Runs `toastFlow` on promises that have already settled and checks the records in the store,
 * without rendering a toast.
 */
import { expect, test } from 'vitest'
import { toastFlow } from './commonToasts.ts'
import { toastStore } from './toastStore.ts'

/**
 * A dismissed toast stays in the store until its exit ends, so the toasts that are closing are
 * left out.
 */
const shown = () =>
  toastStore
    .getState()
    .toasts.flatMap(({ isClosing, type, title, description }) => (isClosing ? [] : { type, title, description }))

test('the toast of work that succeeds goes, and that of work that fails turns into its error', async () => {
  await toastFlow(Promise.resolve(1), { loading: 'Saving' })
  await expect(
    toastFlow(Promise.reject(new Error('Disk full')), { loading: 'Saving', error: 'Not saved' }),
  ).rejects.toThrow('Disk full')
  expect(shown()).toEqual([{ type: 'error', title: 'Not saved', description: 'Disk full' }])
})

test('a value that means failure is told, and still returned', async () => {
  expect(await toastFlow(Promise.resolve(0), { loading: false, failWhen: () => 'Nothing found' })).toBe(0)
  // With `loading: false` there is no toast to update, so the failure adds one. `toEqual` ignores
  // its undefined `description`.
  expect(shown()).toEqual([{ type: 'error', title: 'Nothing found' }])
})
