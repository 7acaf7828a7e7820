/**
 * Names market time zones in Simplified Chinese. {label} takes the zone name, giving titles such
 * as 东京时间 10:00.
 */
export default {
  beijing: '北京时间',
  hongKong: '香港时间',
  newYork: '纽约时间',
  tokyo: '东京时间',
  seoul: '首尔时间',
  kolkata: '印度时间',
  taipei: '台北时间',
  beijingSecondary: '北京时间 {time}',
  localSecondary: '本地时间 {time}',
  titlePlain: '{label} {time}',
  titleWithBeijing: '{label} {time} · 北京时间 {beijingTime}',
  titleWithLocal: '{label} {time} · 本地时间 {localTime}',
}
