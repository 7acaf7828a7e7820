/**
 * Holds the Simplified Chinese texts of the chart toolbar. Labels in `strategyItems` pair with a
 * `Desc` text, and `{name}` is a slot.
 */
export default {
  aria: '图表工具栏',
  chooseInstrument: '选择标的',
  instrumentAria: '{name}，切换标的',
  switchInstrument: '切换标的',
  trainingBlocksMultiChart: '训练仅支持单图。请先结束训练。',
  strategyLabel: '策略',
  strategyTooltip: '脚本与回测',
  openStrategy: '打开策略菜单',
  strategyMenu: '策略',
  indicatorPanel: '指标',
  indicatorTooltip: '添加或移除指标',
  strategyItems: {
    backtest: '脚本工作室',
    backtestDesc: '编写并运行脚本，查看回测报告',
    downloadKb: 'Pine 函数知识库',
    downloadKbDesc: '下载引擎支持的全部函数',
  },
}
