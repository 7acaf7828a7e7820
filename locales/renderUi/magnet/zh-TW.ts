/**
 * Words magnet hints in Traditional Chinese; 暫時 says the effect is temporary.
 */
export default {
  ctrlHintEnable: '按住 {key} 暫時啟用強磁吸',
  ctrlHintDisable: '按住 {key} 暫時關閉磁吸',
  modeOff: '磁吸已關閉',
  actionLabel: '{mode}（{hint}）',
}
