export default {
  undoUnavailable: 'この変更はここから元に戻せません',
  drawing: {
    bulk: {
      removeType: '{type}をすべて削除：{count}件',
      removeAll: 'ここの描画をすべて削除：{count}件',
      updateType: '{type}をすべて変更（{count}件）：{changes}',
      updateAll: 'ここの描画をすべて変更（{count}件）：{changes}',
      note: 'チャートの「元に戻す」で戻せます。',
      outcome: '{count}件を変更',
    },
  },
}
