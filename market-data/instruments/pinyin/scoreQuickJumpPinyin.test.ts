/*
 * Runs one stock name and its aliases through every kind of match: "lanchuan" starts the name's
 * full pinyin for 84, and "stlvse" does so on the alias for 84 - 4 = 80.
 */
import { expect, test } from 'vitest'
import { scoreQuickJumpPinyin } from './scoreQuickJumpPinyin.ts'

test.each([
  { query: 'lcjy', score: 86 },
  { query: 'lanchuan', score: 84 },
  { query: 'jy', score: 60 },
  { query: 'jiuye', score: 55 },
  { query: 'lancjye', score: 50 },
  { query: 'stls', score: 82 },
  { query: 'stlvse', score: 80 },
  { query: 'x', score: -Infinity },
])('$query scores $score', ({ query, score }) => {
  expect(scoreQuickJumpPinyin({ name: '岚川酒业', aliases: [' ', 'ST 绿色'] }, query)).toBe(score)
})
