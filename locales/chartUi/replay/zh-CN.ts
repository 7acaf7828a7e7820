/**
 * Simplified Chinese replay texts; both shell messages end by saying the chart went back to the
 * original timeframe, so the user knows the switch did not hold.
 */
export default {
  shell: {
    timeframeNoHistory: '该周期在当前回放位置没有 K 线，已回到原周期',
    timeframeTrainingUnfinished: '训练开始后该周期还没有走完一根 K 线，已回到原周期',
  },
  title: '回放',
  recrop: '重选起点',
  stepBack: '后退一根',
  stepForward: '前进一根',
  play: '播放',
  pause: '暂停',
  speed: '播放速度',
  jumpToDate: '跳到日期',
  exit: '退出回放',
  lastBar: '已到最后一根 K 线',
  coverTitle: '回放期间已隐藏',
  coverHint: '这张图表会提前显示回放之后的行情。',
  buttonTooltip: '逐根回放历史 K 线',
}
