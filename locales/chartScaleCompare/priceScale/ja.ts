/**
 * Japanese price scale texts; each tooltip is its title, a colon and its description.
 */
export default {
  groupAria: '価格軸',
  log: '対数',
  logTitle: '対数目盛',
  logTooltip: '対数目盛：同じ騰落率を同じ高さで表示',
  percent: '%',
  percentTitle: 'パーセント目盛',
  percentTooltip: 'パーセント目盛：表示中の最初の足からの騰落率',
  logDesc: '同じ騰落率を同じ高さで表示',
  percentDesc: '表示中の最初の足からの騰落率',
}
