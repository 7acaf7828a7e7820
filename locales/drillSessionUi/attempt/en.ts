/**
 * English texts for arena attempts: starting a further question, the attempts used and the rules.
 * `currentScore` is in lower case because it reads as a phrase within a sentence, as `{current}`
 * does in `rechallengeConfirm`.
 */
export default {
  rechallenge: 'Try again, {left} left',
  rechallengeTitle: 'Start question {no}?',
  rechallengeConfirm: 'Its result replaces {current}, even if it is worse.',
  rechallengeOk: 'Start question',
  currentScore: 'your current result',
  dots: '{used} of {max} attempts used',
  badge: 'Arena, question {no}',
  rules: 'The newest finished question of the day counts, even if it is worse.',
  officialRule: 'It lasts {length}. If it still runs when the day closes, it ends where it stands.',
  practiceRule: 'You have played this question before, so it is practice and not ranked.',
  officialLocked: 'Instrument and dates are told once the day has closed.',
  challenging: 'To beat',
}
