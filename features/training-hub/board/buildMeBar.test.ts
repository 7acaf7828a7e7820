import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { formatBoardRankLine } from '#features/training-hub/hub/hubTexts.ts'
import { parseBoardPage } from '#features/training-hub/model/boardPage.ts'
import { buildOfficialStatus } from '#features/training-hub/official/officialStatus.ts'
import { buildMeBar } from './BoardMeBar.tsx'

const attempt = (state: string, no: number) => ({ no, seq: no, sessionId: `s${no}`, challengeId: `c${no}`, state })

test.each([
  { name: 'waits for the place of a result', states: ['void', 'locked'], waits: true },
  { name: 'waits for nothing when every attempt is void', states: ['void', 'void', 'void'], waits: false },
])('the bar below the board $name', ({ states, waits }) => {
  const attempts = { max: 3, dayState: 'locked', items: states.map((state, index) => attempt(state, index + 1)) }
  const status = buildOfficialStatus({ attempts })
  const page = parseBoardPage('day', { isCurrent: true, me: { boardName: 'Ada', joinBoard: true } })
  const today = waits ? status : null
  expect(buildMeBar(page, { phase: 'ready', status }, true)).toEqual({ kind: 'unranked', today, isCurrent: true })
})

test.each([
  { rank: 1, leadOverSecond: 0.02, line: '#1 · 2.00% ahead of #2' },
  { rank: 3, gapToNext: 0.01, gapToPodium: 0, line: '#3 · 1.00% behind #2' },
  { rank: 5, gapToNext: 0.01, gapToPodium: 0.035, line: '#5 · 1.00% behind #4 · 3.50% behind the podium' },
  { rank: 5, gapToNext: 0, gapToPodium: 0.035, line: '#5 · Level with #4 · 3.50% behind the podium' },
])('a place reads "$line"', async ({ line, ...place }) => {
  await speak('en')
  const gaps = { gapToNext: null, gapToPodium: null, leadOverSecond: null }
  expect(formatBoardRankLine({ ...gaps, ...place }, true, t).text).toBe(line)
})
