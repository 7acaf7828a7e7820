/**
 * Traditional Chinese texts for the card that edits the member's drawings. Under patch, a fontSize
 * of 14 reads 字級 14, whereas extendLeft and extendRight choose between two fixed phrases and take
 * no value.
 */
export default {
  kind: {
    drawingEdit: '你的繪圖',
  },
  drawing: {
    aria: '修改你的繪圖',
    summary: '你的 {count} 個繪圖',
    apply: '確認修改',
    applyRemove: '刪除',
    remove: '刪除{type}',
    update: '修改{type}',
    note: '可以用圖表的復原還原。',
    unchanged: '沒有任何變更',
    patch: {
      color: '顏色 {value}',
      lineStyle: '線型 {value}',
      lineWidth: '線寬 {value}',
      fillColor: '填滿 {value}',
      fillOpacity: '填滿不透明度 {value}',
      extendLeft: {
        on: '向左延長',
        off: '不向左延長',
      },
      extendRight: {
        on: '向右延長',
        off: '不向右延長',
      },
      fontSize: '字級 {value}',
      text: '文字「{value}」',
      price: '價格 {value}',
      visible: {
        on: '顯示',
        off: '隱藏',
      },
      locked: {
        on: '鎖定',
        off: '解鎖',
      },
    },
  },
}
