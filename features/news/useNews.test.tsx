/*
 * Checks that `useNews` keeps an item that is pushed during a read, by holding back the stubbed
 * replies until the push has been dispatched.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { NEWS_EVENT_TYPE } from '#packages/core/wire/news.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { useNews } from './useNews.ts'

const QUERY = { category: 'all', instrumentCode: '', text: '' } as const
const isReading = () => false

test('news that arrives while the list is read is not lost', async () => {
  adoptCredentials('ann', 'ann')
  const replies: (() => void)[] = []
  const reply = (rows: object[]) => Response.json({ success: true, data: { rows } })
  const row = (id: string, datetime: string) => ({ id, title: id, datetime })
  vi.stubGlobal('fetch', (url: string) => {
    const rows = url.includes('/news?') ? [row('Written before', '2026-03-03 10:00:00')] : []
    return new Promise<Response>((resolve) => replies.push(() => resolve(reply(rows))))
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  const { result } = await renderHook(() => useNews(QUERY, { enabled: true, isReading }))
  // A read empties the list of arrived items when it begins, so the event has to come after that.
  await expect.poll(() => replies.length).toBeGreaterThan(0)

  const detail = { type: NEWS_EVENT_TYPE, payload: row('Just in', '2026-03-03 10:01:00') }
  window.dispatchEvent(new CustomEvent('ws:news-message', { detail }))
  const answerAll = () => {
    // `splice(0)` empties the queue, so each reply is given once, and requests that were added
    // later are answered at the next poll.
    for (const answer of replies.splice(0)) answer()
    return result.current.items?.map(({ title }) => title)
  }
  await expect.poll(answerAll).toEqual(['Just in', 'Written before'])
})
