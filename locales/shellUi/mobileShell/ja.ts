export default {
  tabbarAria: 'メインナビゲーション',
}
