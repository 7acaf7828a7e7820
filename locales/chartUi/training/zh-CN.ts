/**
 * Simplified Chinese training button texts; singleChartOnly tells the user to switch layout first.
 */
export default {
  button: '训练',
  buttonTooltip: '逐根交易隐藏的历史行情',
  singleChartOnly: '训练只能使用单图，请先切换为单图布局。',
}
