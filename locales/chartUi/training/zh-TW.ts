/**
 * Traditional Chinese training button texts; singleChartOnly tells the user to switch layout
 * first.
 */
export default {
  button: '訓練',
  buttonTooltip: '逐根交易隱藏的歷史行情',
  singleChartOnly: '訓練只能使用單圖，請先切換為單圖版面。',
}
