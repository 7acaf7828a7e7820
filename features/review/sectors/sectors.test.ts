import { expect, test } from 'vitest'
import { splitBoards } from '#features/review/global/GlobalSectorStep.tsx'
import { rotationRankChange, summarizeRotation, withMissingDays, type RotationColumn } from './rotation.ts'
import { sectorStockTags, sortSectorStocks, toSectorDetail } from './sectorDetail.ts'

/**
 * Gives the last part of the key and then the values: a key ending in "tag.limit" with a count of
 * 2 reads "limit 2".
 */
const tell = (key: string, values: object = {}) => [key.split('.').at(-1), ...Object.values(values)].join(' ')

/** One letter for each board, the leader first. */
const column = (tradeDate: string, codes: string): RotationColumn => ({
  tradeDate,
  boards: Array.from(codes, (code, index) => ({ code, name: code, rank: index + 1, netAmount: 3 - index })),
})

test('a board is followed through the days, and its row ends where it was missing', () => {
  const columns = [column('1', 'ABC'), column('2', 'BC'), column('3', 'CAB'), column('4', 'BAD')]
  const { focusSummary, recurringBoards, maxAbs } = summarizeRotation(columns, 'A', 'industry', tell)
  // A ranks first, is absent, then ranks second twice, so its flows are 3 + 2 + 2 = 7. The gap on
  // the second day cuts the row to the last two.
  expect(focusSummary).toMatchObject({ appearances: 3, bestRank: 1, latestRank: 2, streak: 2, totalNet: 7 })
  // A and C both appear three times and stay in the order they were first met. D appears once and
  // is no recurring board.
  expect({ maxAbs, recurring: recurringBoards.map(({ code, count }) => code + count) }).toEqual({
    maxAbs: 3,
    recurring: ['B4', 'A3', 'C3'],
  })
  // The board is given rank 1 in every column, whatever its real place, so each result depends
  // only on where A stood the day before: unknown, first, absent, second.
  const moves = columns.map((_, index) => rotationRankChange(columns, index, { code: 'A', rank: 1 }, tell)?.tone)
  expect(moves).toEqual([undefined, 'flat', 'new', 'up'])
})

test('a trading day without figures keeps its column, so that its neighbours are no days in a row', () => {
  // From a Thursday over the weekend to a Tuesday, of which the Friday and the Monday are missing.
  const columns = withMissingDays([column('20260226', 'AB'), column('20260303', 'BA')])
  expect(columns.map(({ tradeDate, boards }) => `${tradeDate} ${boards.length}`)).toEqual([
    '2026-02-26 2',
    '2026-02-27 0',
    '2026-03-02 0',
    '2026-03-03 2',
  ])
  // The two appearances now lie in the first and fourth columns, so they don't form a row.
  expect(summarizeRotation(columns, 'A', 'industry', tell).focusSummary).toMatchObject({ appearances: 2, streak: 1 })
  // An empty day before means nothing is known, which must not be told as the board being new.
  expect(rotationRankChange(columns, 3, { code: 'A', rank: 2 }, tell)).toBeUndefined()
})

test('a strong member stands first and says why; one without a quote is left out', () => {
  const member = (tsCode: string, more: object) => ({
    tsCode,
    name: tsCode,
    close: 10,
    pctChg: 1,
    mainNetAmount: null,
    limit: null,
    limitTimes: null,
    fdAmount: null,
    openTimes: null,
    hmName: null,
    institution: false,
    northTop10: false,
    ...more,
  })
  // One member for each case: an outflow, a strong limit-up, no quote, and an institution with an
  // unknown flow.
  const members = [
    member('600001.SH', { mainNetAmount: -1, pctChg: -2 }),
    member('600002.SH', { limit: 'U', limitTimes: 2, fdAmount: 6e7, openTimes: 1, mainNetAmount: 9000, pctChg: 10 }),
    member('600003.SH', { pctChg: null }),
    member('600004.SH', { institution: true }),
  ]
  const detail = toSectorDetail({ members, tradeDate: '20260303' } as never, tell)
  const codes = (stocks: typeof detail.members) => stocks.map(({ stock }) => stock.code.slice(0, 6))
  // The flow of 9000 would earn a fourth tag, but only three are kept. Two of the three quoted
  // members rose, hence 2 / 3.
  expect({ ...detail, members: detail.members.map(({ tags }) => tags) }).toEqual({
    members: [['limit 2', 'sealStrong', 'divergence'], ['outflow'], ['institution']],
    upRatio: 2 / 3,
    limitUpCount: 1,
    leaderLimitTimes: 2,
    sealedAmount: 6e7,
    tradeDate: '2026-03-03',
  })
  // The known outflow of 600001 still stands before the unknown flow of 600004.
  expect(codes(detail.members)).toEqual(['600002', '600001', '600004'])
  const names: Record<string, string> = { '600001.SH': 'Beta', '600002.SH': 'Gamma', '600004.SH': 'Alpha' }
  const sorted = (key: 'change' | 'name', direction: 'asc' | 'desc') =>
    codes(sortSectorStocks(detail.members, { key, direction }, ({ name }) => names[name]!))
  // The names sort as shown, Alpha, Beta, Gamma, and not by code.
  expect({ byChange: sorted('change', 'asc'), byShownName: sorted('name', 'desc') }).toEqual({
    byChange: ['600001', '600004', '600002'],
    byShownName: ['600004', '600001', '600002'],
  })
})

// The flow threshold includes 5000 itself, 40 million yuan sealed is too little for a strong seal,
// and a reopened lower limit counts as divergence without being a limit-up.
test.each([
  { member: { mainNetAmount: 4999 }, tags: [] },
  { member: { mainNetAmount: 5000 }, tags: ['flowStrong'] },
  { member: { limit: 'U', limitTimes: 1, fdAmount: 4e7 }, tags: ['limitUp'] },
  { member: { limit: 'D', limitTimes: 1, openTimes: 2, mainNetAmount: -1 }, tags: ['divergence', 'outflow'] },
])('$member is tagged $tags', ({ member, tags }) => {
  const unknown = { limit: null, limitTimes: null, fdAmount: null, openTimes: null, mainNetAmount: null }
  expect(sectorStockTags({ ...unknown, ...member } as never, tell)).toEqual(tags)
})

// The changes are 0 up to count - 1, so a larger number is a stronger board. With three boards and
// two places a side, the strong side fills first and the weak side gets the one left over. The
// weak side lists its weakest first.
test('no board is among the strongest and the weakest', () => {
  const split = (count: number) => {
    const { strong, weak } = splitBoards(
      Array.from({ length: count }, (_, changePct) => ({ changePct })),
      2,
    )
    return [strong, weak].map((boards) => boards.map(({ changePct }) => changePct))
  }
  expect([split(1), split(2), split(3), split(6)]).toEqual([
    [[0], []],
    [[1], [0]],
    [[2, 1], [0]],
    [
      [5, 4],
      [0, 1],
    ],
  ])
})
