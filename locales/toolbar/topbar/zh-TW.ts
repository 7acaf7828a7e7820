/**
 * Holds the Traditional Chinese texts of the chart toolbar. Labels in `strategyItems` pair with a
 * `Desc` text, and `{name}` is a slot.
 */
export default {
  aria: '圖表工具列',
  chooseInstrument: '選擇標的',
  instrumentAria: '{name}，切換標的',
  switchInstrument: '切換標的',
  trainingBlocksMultiChart: '訓練僅支援單圖。請先結束訓練。',
  strategyLabel: '策略',
  strategyTooltip: '腳本與回測',
  openStrategy: '開啟策略選單',
  strategyMenu: '策略',
  indicatorPanel: '指標',
  indicatorTooltip: '新增或移除指標',
  strategyItems: {
    backtest: '腳本工作室',
    backtestDesc: '編寫並執行腳本，查看回測報告',
    downloadKb: 'Pine 函式知識庫',
    downloadKbDesc: '下載引擎支援的全部函式',
  },
}
