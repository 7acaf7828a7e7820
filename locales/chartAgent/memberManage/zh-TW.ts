export default {
  undoUnavailable: '無法從這裡復原這次變更',
  drawing: {
    bulk: {
      removeType: '刪除全部{type}：{count} 個',
      removeAll: '刪除這裡的全部繪圖：{count} 個',
      updateType: '修改全部{type}（{count} 個）：{changes}',
      updateAll: '修改這裡的全部繪圖（{count} 個）：{changes}',
      note: '可以用圖表的復原還原。',
      outcome: '已修改 {count} 個',
    },
  },
}
