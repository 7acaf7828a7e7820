export default {
  rechallenge: '再挑戦（あと{left}回）',
  rechallengeTitle: '問題{no}を始めますか？',
  rechallengeConfirm: '成績が下がっても、{current}と置き換わります。',
  rechallengeOk: '問題を始める',
  currentScore: '今の成績',
  dots: '{max}回中{used}回使用',
  badge: 'アリーナ 問題{no}',
}
