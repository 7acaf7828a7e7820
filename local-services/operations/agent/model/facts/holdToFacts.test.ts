/*
 * Checks that figures in a model's answer get the reference of the evidence that holds them, and
 * that figures nothing has told it are reported. The tables before the last one run a text through
 * holdToFacts with a few read figures, and compare both the text with its references and the list
 * of unfounded figures. The last table feeds AnswerText in pieces, since the model's own
 * references must go even when they are cut in two.
 */
import { expect, test } from 'vitest'
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import { AnswerText } from '#local-services/operations/agent/model/AnswerText.ts'
import { ReadFigures } from './figures.ts'
import { holdToFacts } from './holdToFacts.ts'

/**
 * The settings count as known where a sentence names their indicator, matched by `id`. The 21 and
 * the 35 of the cases below are not among the figures of read().
 */
const CHART: AgentIndicators = {
  available: [],
  active: [
    { id: 'RSI', instanceId: 'RSI', params: { period: 21 }, panel: 'sub' },
    { id: 'MA', instanceId: 'MA', params: { periods: [5, 10, 35, 60] }, panel: 'main' },
  ],
}

function read(): ReadFigures {
  const figures = new ReadFigures()
  // The sign of changePercent is kept apart from its value, so "跌3.46%" matches 3.456 within
  // 0.005. The volume answers to "12.3万", which stands for 122,500 to 123,500.
  figures.add({ close: 1712.5, changePercent: -3.456, volume: 123_456, facts: ['12.4亿', '20'] }, 'ref-1')
  // A percentage is also looked up as a ratio: 3.12% finds 0.0312. The average lies within 0.05 of
  // "1,700.0", so that figure needs no word like "about".
  figures.add({ yield: 0.0312, average: 1699.96 }, 'ref-2')
  // Without an id, sourcesOf gives an empty list instead of undefined: 60 is neither cited nor
  // unfounded.
  figures.add({ bars: 60 }, undefined)
  return figures
}

test.each([
  { name: 'a figure', text: 'It closed at 1,712.50.', held: 'It closed at 1,712.50 [ref-1].' },
  { name: 'rounded', text: 'About 1,700 on average!', held: 'About 1,700 on average [ref-2]!' },
  { name: 'units and signs', text: '成交12.3万手，跌3.46%。', held: '成交12.3万手，跌3.46% [ref-1]。' },
  { name: 'thousands', text: 'Volume was 123K. Then it fell.', held: 'Volume was 123K [ref-1]. Then it fell.' },
  { name: 'a ratio told as percent', text: 'It yields 3.12%', held: 'It yields 3.12% [ref-2]' },
  {
    name: 'two sources in one sentence, once each',
    text: 'At 1712.5, down 3.5%, above 1,700.0. Good.',
    held: 'At 1712.5, down 3.5%, above 1,700.0 [ref-1] [ref-2]. Good.',
  },
  { name: 'a row of a table', text: '| close | 1712.5 |', held: '| close | 1712.5 [ref-1] |' },
  { name: 'shares, not weeks', text: '거래량은 123,456주입니다.', held: '거래량은 123,456주입니다 [ref-1].' },
  { name: 'a figure in two units', text: '거래량은 12만 3,456주입니다.', held: '거래량은 12만 3,456주입니다 [ref-1].' },
  {
    name: 'a currency before its amount',
    text: 'It closed at CNY1,712.50.',
    held: 'It closed at CNY1,712.50 [ref-1].',
  },
  { name: 'bold text', text: '**It fell by 3.46%.**', held: '**It fell by 3.46%.** [ref-1]' },
  { name: 'a word that begins like a month', text: 'Decline 3.46%.', held: 'Decline 3.46% [ref-1].' },
  { name: 'known without a source', text: 'Over 60 of them.', held: 'Over 60 of them.' },
  { name: 'figures of the question', text: 'Yes, it passed 1,800.', held: 'Yes, it passed 1,800.' },
  {
    name: 'dates, times, spans, names and small numbers',
    text: '3 rises since 2026-03-05 14:30 (March 12), the 52-week high; 600519.SH, MA120, RSI(14), BOLL(20, 2.5), 2025Q3, 20/60日, CSI 300, 15分钟, 3月25日.',
    held: '3 rises since 2026-03-05 14:30 (March 12), the 52-week high; 600519.SH, MA120, RSI(14), BOLL(20, 2.5), 2025Q3, 20/60日, CSI 300, 15分钟, 3月25日.',
  },
  {
    name: 'dates in other forms',
    text: 'On 12/15, 12/15/2026, 15/12/2026, 15.12.2026, Dec. 15, Dec 15–18 and 15 to 18 December, as in the 1990s.',
    held: 'On 12/15, 12/15/2026, 15/12/2026, 15.12.2026, Dec. 15, Dec 15–18 and 15 to 18 December, as in the 1990s.',
  },
  ...[
    'An RSI above 70 counts as overbought.',
    'The 14-period RSI fell.',
    'Your chart shows MA 5, 10, 35 and 60.',
    'RSI超过70算超买。',
    'It bounced at the 61.8% retracement.',
    'It is above the 50- and 200-day averages.',
    'The 20, 50 and 200 day moving averages rise.',
    'The 50/200-day averages and the 100 EMA rose over the last 20 daily bars.',
    'The 21 of your RSI is unusual.',
  ].map((text) => ({ name: text, text, held: text })),
  { name: 'code', text: '```\nx = 1712.5\n```', held: '```\nx = 1712.5\n```' },
])('$name', ({ text, held }) => {
  // The empty `unfounded` matters most where `held` equals `text`, because an unfounded figure
  // leaves the text unchanged too. The question makes 1,800 known.
  expect(holdToFacts(text, read(), 'Is it above 1800?', CHART)).toEqual({ text: held, unfounded: [] })
})

// The last digit that isn't 0 sets the range: 1,710 reaches from 1,705 to 1,715 and finds 1712.5,
// while 120,000 may be off by 5,000 and finds 123,456.
test.each([
  'It trades around 1,710 now.',
  'The volume was about $120,000.',
  'It is at 1,710 or so.',
  '收盘价约1,710元。',
  '收在 1,710 元左右。',
  '現在約 1,710 元上下。',
  '終値は1,710円前後です。',
  '종가는 약 1,710원입니다.',
  '종가는 1,710원 정도입니다.',
])('a figure that is said to be round counts as read: %s', (text) => {
  expect(holdToFacts(text, read(), '')).toEqual({ text: expect.stringContaining(' [ref-1]'), unfounded: [] })
})

// Around 1,720 ends at 1,715, just above the close. For 2,000, half a unit would be 500, but the
// cap of 5 % leaves 100, so 1712.5 stays out.
test.each([
  { name: 'without the word', text: 'It closed at 1,710.', unfounded: ['1,710'] },
  { name: 'too far away', text: 'It trades around 1,720, and about 2,000 is next.', unfounded: ['1,720', '2,000'] },
])('a round figure needs a near one that was read: $name', ({ text, unfounded }) => {
  expect(holdToFacts(text, read(), '')).toEqual({ text, unfounded })
})

// One decimal allows 0.05, so 1,712.6 misses 1712.5. A figure is reported without its sign, hence
// "11.7%".
test('names figures that were never read, also when they are near', () => {
  const answer = 'It closed at 1,712.6, and 1,912 is next. That is +11.7%. Momentum is high: RSI (72.4).'
  expect(holdToFacts(answer, read(), '')).toEqual({ text: answer, unfounded: ['1,712.6', '1,912', '11.7%', '72.4'] })
})

test.each([
  { name: 'a level without its indicator', text: 'It rose 70%, then 20 points.', unfounded: ['70%', '20'] },
  { name: 'a share beside a month', text: 'It lost 12% in May, and in June 15.5% more.', unfounded: ['12%', '15.5%'] },
  { name: 'the wrong sign', text: 'It changed by +3.46%.', unfounded: ['3.46%'] },
  { name: 'a table between fences', text: '```\n| low | 1650.5 |\n```', unfounded: ['1650.5'] },
])('names $name', ({ text, unfounded }) => {
  // Not read(), whose facts hold a 20 that would make "20 points" known.
  const figures = new ReadFigures()
  figures.add({ changePercent: -3.456 }, 'ref-1')
  expect(holdToFacts(text, figures, '', CHART)).toEqual({ text, unfounded })
})

test.each([
  { name: 'references and markers', pieces: ['Up [ref-99].', ' [[block:b1]]'], text: 'Up.' },
  { name: 'markers in two pieces', pieces: ['Up [re', 'f-1] and [[blo', 'ck:b1]]!'], text: 'Up  and !' },
  { name: 'a bracket that is none', pieces: ['a [b', '] c', ' [d'], text: 'a [b] c [d' },
  { name: 'a marker behind unseen characters', pieces: ['a [\u200F[block:b1]]', ' b'], text: 'a b' },
  { name: 'a marker around another', pieces: ['a [[re', 'f-1]ref-2]'], text: 'a ' },
  { name: 'unseen characters', pieces: ['a\u202Eb\u0000\n\tc'], text: 'ab\n\tc' },
])("takes out of a model's text: $name", ({ pieces, text }) => {
  let written = ''
  const answer = new AnswerText((piece) => (written += piece))
  for (const piece of pieces) answer.add(piece)
  // One case ends in a bracket that never closes, and its text is still expected, so the
  // comparison waits for the end.
  answer.end()
  expect(written).toBe(text)
})
