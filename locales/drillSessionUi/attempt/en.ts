export default {
  rechallenge: 'Try again, {left} left',
  rechallengeTitle: 'Start question {no}?',
  rechallengeConfirm: 'Its result replaces {current}, even if it is worse.',
  rechallengeOk: 'Start question',
  currentScore: 'your current result',
  dots: '{used} of {max} attempts used',
  badge: 'Arena, question {no}',
}
