/**
 * Japanese texts for arena attempts. `dots` names `{max}` before `{used}`, so values have to be
 * filled in by name, not by position.
 */
export default {
  rechallenge: '再挑戦（あと{left}回）',
  rechallengeTitle: '問題{no}を始めますか？',
  rechallengeConfirm: '成績が下がっても、{current}と置き換わります。',
  rechallengeOk: '問題を始める',
  currentScore: '今の成績',
  dots: '{max}回中{used}回使用',
  badge: 'アリーナ 問題{no}',
  rules: '成績が下がっても、その日の最後に終えた問題が有効です。',
  officialRule: '問題の長さは{length}です。日付が変わると、途中でもその時点で終了します。',
  practiceRule: '一度挑戦した問題なので練習となり、順位はつきません。',
  officialLocked: '銘柄と日付はその日が終わると公開されます。',
  challenging: '現在の記録',
}
