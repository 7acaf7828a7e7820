/**
 * Holds the Japanese texts of the chart toolbar. Each `strategyItems` label has a partner ending
 * in `Desc` that explains it, and `{name}` is the instrument's slot.
 */
export default {
  aria: 'チャートツールバー',
  chooseInstrument: '銘柄を選択',
  instrumentAria: '{name}、銘柄を変更',
  switchInstrument: '銘柄を変更',
  trainingBlocksMultiChart: 'トレーニングは1画面で行います。終了してから分割してください。',
  strategyLabel: 'ストラテジー',
  strategyTooltip: 'スクリプトとバックテスト',
  openStrategy: 'ストラテジーメニューを開く',
  strategyMenu: 'ストラテジー',
  indicatorPanel: 'インジケーター',
  indicatorTooltip: 'インジケーターの追加と削除',
  strategyItems: {
    backtest: 'スクリプトスタジオ',
    backtestDesc: 'スクリプトを作成・実行し、結果を確認',
    downloadKb: 'Pine関数リファレンス',
    downloadKbDesc: '対応するすべての関数をダウンロード',
  },
}
