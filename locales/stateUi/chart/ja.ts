/**
 * Japanese chart history labels; the particle を directly follows {name}, so no space is needed.
 */
export default {
  historyAddIndicator: '{name}を追加',
  historyAdjustIndicator: '{name}を変更',
  historyRemoveIndicator: '{name}を削除',
  historyHideAllIndicators: 'すべてのインジケーターを非表示',
  historyShowAllIndicators: 'すべてのインジケーターを表示',
  pinLimit: '固定できる時間足は{limit}個までです。先に1つ解除してください。',
}
