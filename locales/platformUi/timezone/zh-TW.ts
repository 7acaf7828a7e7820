/**
 * Names market time zones in Traditional Chinese. Combined titles use separate markers for the
 * main and second time.
 */
export default {
  beijing: '北京時間',
  hongKong: '香港時間',
  newYork: '紐約時間',
  tokyo: '東京時間',
  seoul: '首爾時間',
  kolkata: '印度時間',
  taipei: '台北時間',
  beijingSecondary: '北京時間 {time}',
  localSecondary: '本地時間 {time}',
  titlePlain: '{label} {time}',
  titleWithBeijing: '{label} {time} · 北京時間 {beijingTime}',
  titleWithLocal: '{label} {time} · 本地時間 {localTime}',
}
