/**
 * Simplified Chinese texts for bulk drawing changes and settings changes. The fixed color phrases
 * name both directions, 红涨绿跌 or 绿涨红跌, while priceCustom fills in {up} and {down}.
 */
export default {
  undoUnavailable: '无法从这里撤销这次更改',
  drawing: {
    bulk: {
      removeType: '删除全部{type}：{count} 个',
      removeAll: '删除这里的全部绘图：{count} 个',
      updateType: '修改全部{type}（{count} 个）：{changes}',
      updateAll: '修改这里的全部绘图（{count} 个）：{changes}',
      note: '可以用图表的撤销恢复。',
      outcome: '已修改 {count} 个',
    },
  },
  kind: {
    settings: '设置',
  },
  settings: {
    aria: '更改设置',
    apply: '更改',
    undoTitle: '恢复之前的设置',
    theme: '主题：{theme}',
    priceColors: '涨跌颜色：{colors}',
    priceRedUp: '红涨绿跌',
    priceGreenUp: '绿涨红跌',
    priceCustom: '涨 {up}，跌 {down}',
    chartType: '图表类型：{type}',
  },
}
