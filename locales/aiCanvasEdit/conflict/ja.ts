/**
 * Japanese text for a canvas version conflict; added means present only elsewhere.
 */
export default {
  title: 'このキャンバスは別の場所で変更されました',
  name: '名前が違います：{name}',
  changed: '内容が違います：{name}',
  added: '別の場所だけにあります：{name}',
  removed: 'ここだけにあります：{name}',
  useTheirs: '別の場所の版を使う',
  useMine: 'ここの版を残す',
}
