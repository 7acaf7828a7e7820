/**
 * Traditional Chinese replay texts; both shell messages end by saying the chart went back to the
 * original timeframe, so the user knows the switch did not hold.
 */
export default {
  shell: {
    timeframeNoHistory: '此週期在目前回放位置沒有 K 棒，已回到原週期',
    timeframeTrainingUnfinished: '訓練開始後該週期還沒有走完一根 K 棒，已回到原週期',
  },
  title: '回放',
  recrop: '重選起點',
  stepBack: '後退一根',
  stepForward: '前進一根',
  play: '播放',
  pause: '暫停',
  speed: '播放速度',
  jumpToDate: '跳至日期',
  exit: '結束回放',
  lastBar: '已到最後一根 K 棒',
  coverTitle: '回放期間已隱藏',
  coverHint: '這張圖表會提前顯示回放之後的行情。',
  buttonTooltip: '逐根回放歷史 K 棒',
}
