export default {
  ctrlHintEnable: 'Hold Ctrl to temporarily enable the strong magnet',
  ctrlHintDisable: 'Hold Ctrl to temporarily turn the magnet off',
  modeOff: 'Magnet off',
  actionLabel: '{mode} ({hint})',
}
