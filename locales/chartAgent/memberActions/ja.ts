/**
 * Japanese texts for the card that edits the member's drawings. Properties with a value are
 * templates, such as 太さ 2 for a lineWidth of 2, and switches hold an on and off pair that must
 * both be present.
 */
export default {
  kind: {
    drawingEdit: 'あなたの描画',
  },
  drawing: {
    aria: '描画の変更',
    summary: '描画{count}件',
    apply: '変更',
    applyRemove: '削除',
    remove: '{type}を削除',
    update: '{type}を変更',
    note: 'チャートの「元に戻す」で戻せます。',
    unchanged: '変更はありません',
    patch: {
      color: '色 {value}',
      lineStyle: '線種 {value}',
      lineWidth: '太さ {value}',
      fillColor: '塗り {value}',
      fillOpacity: '塗りの不透明度 {value}',
      extendLeft: {
        on: '左へ延長',
        off: '左へ延長しない',
      },
      extendRight: {
        on: '右へ延長',
        off: '右へ延長しない',
      },
      fontSize: '文字サイズ {value}',
      text: 'テキスト「{value}」',
      price: '価格 {value}',
      visible: {
        on: '表示',
        off: '非表示',
      },
      locked: {
        on: 'ロック',
        off: 'ロック解除',
      },
    },
  },
}
