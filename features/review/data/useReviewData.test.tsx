/*
 * Drives the hook through a reload and several key changes, with a loader that looks up its answer
 * at each call. Keys without an answer reject, which shows when earlier figures may stay in view.
 */
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useReviewData } from './useReviewData.ts'

test('figures of another key stay only within a series, and a reload asks again', async () => {
  const answers: Record<string, string | undefined> = { monday: 'up', 'tuesday a': 'flat' }
  let reads = 0
  const load = (key: string) => () => {
    reads++
    const value = answers[key]
    return value ? Promise.resolve({ value, failures: [] }) : Promise.reject(new Error('Not read'))
  }
  const { result, rerender } = await renderHook(
    ({ key, series }: { key: string; series?: string } = { key: 'monday' }) =>
      useReviewData(key, load(key), series ? { series } : {}),
  )
  // A missing value joins as empty text, so a failure with nothing to show reads " error", with a
  // leading space.
  const look = () => [result.current.value, result.current.dataState.status].join(' ')
  await expect.poll(look).toBe('up ready')
  answers['monday'] = 'down'
  result.current.reload()
  await expect.poll(look).toBe('down ready')
  // One read for the first showing and one for the reload, which drops the cached answer first.
  expect(reads).toBe(2)

  await rerender({ key: 'tuesday' })
  await expect.poll(look).toBe(' error')
  await rerender({ key: 'tuesday a', series: 'tuesday' })
  await expect.poll(look).toBe('flat ready')
  await rerender({ key: 'tuesday b', series: 'tuesday' })
  await expect.poll(look).toBe('flat stale')
})
