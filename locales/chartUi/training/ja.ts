/**
 * Japanese training button texts; singleChartOnly tells the user to switch layout first.
 */
export default {
  button: 'トレーニング',
  buttonTooltip: '伏せた過去の値動きを1本ずつ取引',
  singleChartOnly: 'トレーニングは1つのチャートで行います。先に1画面に切り替えてください。',
}
