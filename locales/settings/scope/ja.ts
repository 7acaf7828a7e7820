/**
 * Japanese tags for how far a setting reaches, kept short as labels.
 */
export default {
  device: 'この端末',
  account: 'アカウント',
  allCharts: 'すべてのチャート',
  desktopOnly: 'デスクトップのみ',
}
