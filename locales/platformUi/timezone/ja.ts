/**
 * Names market time zones in Japanese and lays out clock texts. Two titles add a second time,
 * Beijing or local.
 */
export default {
  beijing: '北京時間',
  hongKong: '香港時間',
  newYork: 'ニューヨーク時間',
  tokyo: '東京時間',
  seoul: 'ソウル時間',
  kolkata: 'インド時間',
  taipei: '台北時間',
  beijingSecondary: '北京時間 {time}',
  localSecondary: 'ローカル時間 {time}',
  titlePlain: '{label} {time}',
  titleWithBeijing: '{label} {time} · 北京時間 {beijingTime}',
  titleWithLocal: '{label} {time} · ローカル時間 {localTime}',
}
