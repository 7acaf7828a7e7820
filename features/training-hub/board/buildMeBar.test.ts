/*
 * Checks what buildMeBar gives a signed-in user who has no rank on the current day board,
 * depending on the attempts made.
 */
import { expect, test } from 'vitest'
import { parseBoardPage } from '#features/training-hub/model/boardPage.ts'
import { buildOfficialStatus } from '#features/training-hub/official/officialStatus.ts'
import { buildMeBar } from './BoardMeBar.tsx'

/**
 * Derives the ids from the number, so attempts of one day differ.
 */
const attempt = (state: string, no: number) => ({ no, seq: no, sessionId: `s${no}`, challengeId: `c${no}`, state })

test.each([
  { name: 'waits for the place of a result', states: ['void', 'locked'], waits: true },
  { name: 'waits for nothing when every attempt is void', states: ['void', 'void', 'void'], waits: false },
])('the bar below the board $name', ({ states, waits }) => {
  const attempts = { max: 3, dayState: 'locked', items: states.map((state, index) => attempt(state, index + 1)) }
  const status = buildOfficialStatus({ attempts })
  const page = parseBoardPage('day', { isCurrent: true, me: { boardName: 'Ada', joinBoard: true } })
  // The day is 'locked' in both cases, so the attempts alone decide: one locked attempt beside a
  // void one keeps the status, three void ones give null.
  const today = waits ? status : null
  expect(buildMeBar(page, { phase: 'ready', status }, true)).toEqual({ kind: 'unranked', today, isCurrent: true })
})
