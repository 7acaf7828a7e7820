/**
 * Traditional Chinese tab names; the alerts label mentions notifications explicitly.
 */
export default {
  appearance: '外觀',
  language: '語言',
  chart: '圖表',
  drawing: '繪圖',
  alerts: '警示通知',
  shortcuts: '快速鍵',
  review: '複盤',
}
