export default {
  busyWork: 'スクリプトを実行中',
  started: '「{title}」を実行中：{symbol} · {timeframe}',
  blank: 'スクリプトが空です',
  hasErrors: 'エラーがあるため実行しませんでした',
  noBars: '実行に使うローソク足がチャートにありません',
  stopped: '実行を停止しました',
  stale: 'スクリプト、チャートまたは設定が変わったため実行を中止しました',
  closed: 'スクリプトスタジオを閉じたため実行を停止しました',
  indicatorDone: '{count}本を{ms}ミリ秒で実行しました',
  backtestDone: 'バックテスト完了 · 取引{count}件 · 収益率{returnPct}',
  notDrawn: '結果をチャートに描画できませんでした',
  needsCandles: 'スクリプトにはローソク足が必要です。5分足や日足などを選択してください。',
}
