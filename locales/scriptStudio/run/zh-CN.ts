export default {
  busyWork: '脚本正在运行',
  started: '正在运行「{title}」：{symbol} · {timeframe}',
  blank: '脚本是空的',
  hasErrors: '脚本有错误，未运行',
  noBars: '图表没有可供运行的 K 线',
  stopped: '运行已停止',
  stale: '脚本、图表或设置已改变，本次运行已放弃',
  closed: '脚本工作室已关闭，本次运行已停止',
  indicatorDone: '运行完成：{count} 根 K 线，用时 {ms} 毫秒',
  backtestDone: '回测完成 · {count} 笔交易 · 收益率 {returnPct}',
  notDrawn: '结果未能绘制到图表',
  needsCandles: '脚本需要 K 线，请切换到 5分、日线等周期。',
}
