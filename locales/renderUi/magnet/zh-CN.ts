/**
 * Words magnet hints in Simplified Chinese; 临时 says the effect is temporary.
 */
export default {
  ctrlHintEnable: '按住 {key} 临时启用强磁吸',
  ctrlHintDisable: '按住 {key} 临时关闭磁吸',
  modeOff: '磁吸已关闭',
  actionLabel: '{mode}（{hint}）',
}
