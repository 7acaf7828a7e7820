/**
 * Japanese tab names; the alerts label spells out that it concerns notifications.
 */
export default {
  appearance: '外観',
  language: '言語',
  chart: 'チャート',
  drawing: '描画',
  alerts: 'アラート通知',
  shortcuts: 'ショートカット',
  review: '振り返り',
}
