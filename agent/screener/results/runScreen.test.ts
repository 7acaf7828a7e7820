/*
 * Checks how `readAllRows` completes a list whose first four of five rows are already shown. The
 * stubbed service answers each request from the figures of `nowMs`, while the first page carries
 * those of 1, so the two cases differ only in whether the figures still agree.
 */
import { expect, test, vi } from 'vitest'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import type { ScreenAnswer } from '#packages/core/screen/ScreenAnswer.ts'
import { readAllRows } from './runScreen.ts'
import { screenViewFromRun, type ScreenView } from './screenViews.ts'

/** A page of the list at that moment, whose rows name it. */
function pageOf(figuresAtMs: number, { offset, limit }: { offset: number; limit: number }): ScreenAnswer {
  const list = Array.from({ length: 5 }, (_, row) => [`${figuresAtMs}:${row}`])
  return {
    spec: {},
    specHash: '0123456789abcdef',
    tradeDate: '2026-03-06',
    quality: 'complete',
    figuresAtMs,
    totalMatched: list.length,
    eligibleRows: 9,
    universeRows: 9,
    columns: [],
    rows: list.slice(offset, offset + limit),
    notes: [],
  }
}

test.each([
  { name: 'rows of the same figures follow those on screen', nowMs: 1 },
  { name: 'rows of newer figures begin anew, so that none is missing or doubled', nowMs: 2 },
])('$name', async ({ nowMs }) => {
  // With `nowMs` 1, the page at offset 4 adds the one missing row. With 2, that page is discarded
  // and a second request from offset 0 brings all five.
  vi.spyOn(chartAgentApi, 'runScreen').mockImplementation(async (request) => pageOf(nowMs, request as never))
  let shown: ScreenView | undefined
  const first = screenViewFromRun(pageOf(1, { offset: 0, limit: 4 }))
  await readAllRows(first, new AbortController().signal, (view) => (shown = view))
  expect(shown?.rows.flat()).toEqual([0, 1, 2, 3, 4].map((row) => `${nowMs}:${row}`))
})
