export default {
  busyWork: '腳本正在執行',
  started: '正在執行「{title}」：{symbol} · {timeframe}',
  blank: '腳本是空的',
  hasErrors: '腳本有錯誤，未執行',
  noBars: '圖表沒有可供執行的 K 棒',
  stopped: '執行已停止',
  stale: '腳本、圖表或設定已變更，本次執行已放棄',
  closed: '腳本工作室已關閉，本次執行已停止',
  indicatorDone: '執行完成：{count} 根 K 棒，耗時 {ms} 毫秒',
  backtestDone: '回測完成 · {count} 筆交易 · 報酬率 {returnPct}',
  notDrawn: '結果未能繪製到圖表',
  needsCandles: '腳本需要 K 棒，請切換到 5分、日線等週期。',
}
