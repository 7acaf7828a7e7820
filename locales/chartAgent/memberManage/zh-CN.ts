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
}
