export default {
  ctrlHintEnable: 'Ctrlを押している間は強いマグネットになります',
  ctrlHintDisable: 'Ctrlを押している間はマグネットがオフになります',
  modeOff: 'マグネットオフ',
  actionLabel: '{mode}（{hint}）',
}
