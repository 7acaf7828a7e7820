/*
 * Feeds hand-made day records to the attempt parser, then checks the offer of a further attempt
 * and the question data laid over the day.
 */
import { expect, test } from 'vitest'
import { parseOfficialAttempts, rechallengeOffer, withCurrentAttemptQuestion } from './attempts.ts'

const LOCKED = { challengeId: 'b', sessionId: 's1', state: 'locked', equityReturn: 0.1 }

test('attempts without a session or a known state are dropped, and the others numbered', () => {
  // The last item has no number and takes 2, being the second one kept; sorting then puts it
  // before the item numbered 3.
  const items = [{ ...LOCKED, no: 3 }, { state: 'locked' }, { ...LOCKED, state: 'odd' }, LOCKED]
  const attempts = parseOfficialAttempts({ attempts: { max: 4, items } })
  expect(attempts).toMatchObject({ used: 2, remaining: 2, dayState: 'none', items: [{ no: 2 }, { no: 3 }] })
  expect(parseOfficialAttempts({ attempts: { max: 1, items } })).toBeNull()
})

test('another attempt is on offer once one is locked in and the next question is known', () => {
  const block = { max: 3, dayState: 'locked', items: [LOCKED] }
  // Without a next challenge id or sequence number there is nothing to offer.
  expect(rechallengeOffer(parseOfficialAttempts({ attempts: block }))).toBeNull()
  expect(rechallengeOffer(parseOfficialAttempts({ attempts: { ...block, nextChallengeId: 'c' } }))).toEqual({
    fromNo: 1,
    nextNo: 2,
    remaining: 2,
    currentReturn: 0.1,
  })
})

test('the day shows the length of the question that the current attempt has taken', () => {
  const questions = [
    { challengeId: 'a', questionBars: 20, questionDays: 5 },
    { challengeId: 'b', questionBars: 0, participants: 7 },
  ]
  // Question b matches the locked attempt. Its length of 0 leaves the day's 40 standing, but its
  // missing days do not bring back the day's 9.
  const today = { questions, questionBars: 40, questionDays: 9, participants: 3, attempts: { max: 2, items: [LOCKED] } }
  expect(withCurrentAttemptQuestion(today)).toMatchObject({
    questionBars: 40,
    questionDays: undefined,
    participants: 7,
  })
})
