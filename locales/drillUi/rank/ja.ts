/**
 * Japanese texts for places on the boards; `{n}` 3 gives 3位, and `days` has one form.
 */
export default {
  title: '順位',
  info: '今日、今週、今月のランキングでの順位です。',
  infoAria: '順位の説明',
  rankN: '{n}位',
  none: '順位なし',
  days: '{count}日',
  reasonNoName: '名前が未設定',
  reasonOff: '参加していません',
  reasonDrawdown: '下落率が過大',
  reasonNone: '成績なし',
}
