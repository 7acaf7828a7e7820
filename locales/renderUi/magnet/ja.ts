/**
 * Words magnet hints in Japanese; actionLabel uses full-width brackets without a space.
 */
export default {
  ctrlHintEnable: '{key}を押している間は強いマグネットになります',
  ctrlHintDisable: '{key}を押している間はマグネットがオフになります',
  modeOff: 'マグネットオフ',
  actionLabel: '{mode}（{hint}）',
}
