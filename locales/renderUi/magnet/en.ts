/**
 * Words magnet hints in English; actionLabel puts a hint after the mode.
 */
export default {
  ctrlHintEnable: 'Hold {key} to temporarily enable the strong magnet',
  ctrlHintDisable: 'Hold {key} to temporarily turn the magnet off',
  modeOff: 'Magnet off',
  actionLabel: '{mode} ({hint})',
}
