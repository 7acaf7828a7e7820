/**
 * Traditional Chinese texts for bulk drawing changes and settings changes. The fixed color phrases
 * name both directions, 紅漲綠跌 or 綠漲紅跌, while priceCustom fills in {up} and {down}.
 */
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
  kind: {
    settings: '設定',
  },
  settings: {
    aria: '變更設定',
    apply: '變更',
    undoTitle: '恢復之前的設定',
    theme: '主題：{theme}',
    priceColors: '漲跌顏色：{colors}',
    priceRedUp: '紅漲綠跌',
    priceGreenUp: '綠漲紅跌',
    priceCustom: '漲 {up}，跌 {down}',
    chartType: '圖表類型：{type}',
  },
}
