/*
 * Puts each question through both readers of unlisted names, the strict one and the one for mere
 * guesses, so that a change to their patterns or to the word checks they share shows in both lists
 * at once.
 */
import { expect, test } from 'vitest'
import { withoutDates } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { doubtfulNamesIn, rareNamesIn } from './rareNames.ts'

// "Rblx price" differs between the lists because rareNamesIn turns a leading capital small, while
// doubtfulNamesIn matches small letters as written. "than rblx" is a place that only the latter
// knows.
test.each<{ question: string; names: string[]; doubtful: string[] }>([
  { question: 'how is rblx doing?', names: ['rblx'], doubtful: ['rblx'] },
  { question: 'rblx price', names: ['rblx'], doubtful: ['rblx'] },
  { question: 'Rblx price', names: ['rblx'], doubtful: [] },
  { question: 'rblx eps', names: ['rblx'], doubtful: ['rblx'] },
  { question: 'is it weaker than rblx', names: [], doubtful: ['rblx'] },
  { question: 'リビアンは今日どう？', names: ['リビアン'], doubtful: ['リビアン'] },
  { question: '리비안은 오늘 올랐어?', names: ['리비안'], doubtful: ['리비안'] },
  { question: '쿠팡 주가', names: ['쿠팡'], doubtful: [] },
  { question: 'is the rblx stock up', names: ['rblx'], doubtful: [] },
  { question: 'how high did snap go', names: ['snap'], doubtful: ['snap'] },
  { question: '蓝思支撑位在哪', names: ['蓝思'], doubtful: [] },
  { question: '반기 실적 어때', names: [], doubtful: [] },
  { question: '放量了吗', names: [], doubtful: [] },
  // Words that people use, wrongly typed ones, and forms of verbs.
  { question: 'how is the momentum today', names: [], doubtful: [] },
  { question: 'what was earnigns growth', names: [], doubtful: [] },
  { question: 'how is consolidating going', names: [], doubtful: [] },
  { question: 'ボラティリティは高い？', names: [], doubtful: [] },
  { question: '적정 주가 얼마야', names: [], doubtful: [] },
  { question: '상반기 순이익 얼마야', names: [], doubtful: [] },
])('$question', ({ question, names, doubtful }) => {
  // Names are looked up in the whole question, and `rest` only filters them, so here nothing but a
  // date can take one away.
  const found = { names: rareNamesIn(question), doubtful: doubtfulNamesIn(withoutDates(question), question) }
  expect(found).toEqual({ names, doubtful })
})
