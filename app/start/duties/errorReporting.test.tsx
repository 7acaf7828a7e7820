/*
 * Checks that a throwing reporter does not set off a loop. An exception that escaped an error
 * listener would be raised on the window as a new error and reach the same listener again.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { getErrorReporter } from '#services/reporting/reporterSlot.ts'
import { useGlobalErrorHandlers } from './errorReporting.ts'

test('a reporter that fails is not asked to report its own failure', async () => {
  onTestFinished(() => void vi.restoreAllMocks())
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  const capture = vi.spyOn(getErrorReporter(), 'captureException').mockImplementation(() => {
    throw new Error('The reporter is broken')
  })
  await renderHook(useGlobalErrorHandlers)
  // This event carries no error object, so the handler builds one from the message. The single
  // expected entry also proves that the reporter's own exception never came back.
  window.dispatchEvent(new ErrorEvent('error', { message: 'First' }))
  expect(capture.mock.calls.map(([error]) => error)).toEqual([new Error('First')])
})
