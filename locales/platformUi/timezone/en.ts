/**
 * Names market time zones in English and lays out clock texts. Titles show one time alone, or add
 * Beijing or local time after a dot.
 */
export default {
  beijing: 'Beijing time',
  hongKong: 'Hong Kong time',
  newYork: 'New York time',
  tokyo: 'Tokyo time',
  seoul: 'Seoul time',
  kolkata: 'India time',
  taipei: 'Taipei time',
  beijingSecondary: 'Beijing time {time}',
  localSecondary: 'Local time {time}',
  titlePlain: '{label} {time}',
  titleWithBeijing: '{label} {time} · Beijing time {beijingTime}',
  titleWithLocal: '{label} {time} · Local time {localTime}',
}
