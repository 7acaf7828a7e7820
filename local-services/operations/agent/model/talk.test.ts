/*
 * Checks what gives way when a text is too long for the model: the last rows of a table, and the
 * model's own reasoning before results are cut too short.
 */
import { expect, test } from 'vitest'
import { composeMessages, MAX_INPUT_BYTES, readResult } from './talk.ts'

test('a long table keeps whole rows, and says how many are missing', () => {
  // Each Chinese character has three bytes. 400 rows come to over 12,000 bytes, though to fewer
  // characters, so 200 are kept.
  const rows = Array.from({ length: 2000 }, (_, index) => `| 贵州茅台 ${index} | 1,700.00 |`)
  const { text } = readResult(['Stocks', '| Name | Price |', '| --- | --- |', ...rows, '', 'As of today'].join('\n'))
  const kept = text.split('\n').filter((line) => line.includes('贵'))
  expect(kept).toEqual(rows.slice(0, kept.length))
  expect(text).toContain(`(${rows.length - kept.length} more rows are left out)\n\nAs of today`)
})

test('long reasoning goes before what was read is hard to use', () => {
  const call = { id: 'a', name: 'read_watchlist', arguments: '{}' }
  // Some 3,800 bytes, which a limit of 3000 would cut. The limit is halved from 12,000 to 3000
  // before the reasoning is emptied, then returns to 12,000, so the whole text is expected.
  const result = readResult(['| Name | Price |', '| --- | --- |', ...Array(200).fill('| Apple | 225.42 |')].join('\n'))
  const thoughts = { reasoning_content: 'x'.repeat(MAX_INPUT_BYTES) }
  const rounds = [{ text: '', thoughts, calls: [call], results: [result] }]
  const messages = composeMessages({ rules: '', earlier: [], question: 'How?', found: [], pictures: [], rounds }, 0)
  expect(messages.slice(2)).toEqual([
    { role: 'assistant', content: '', calls: [call], thoughts: { reasoning_content: '' } },
    { role: 'tool', callId: 'a', content: result.text },
  ])
})
