export default {
  ctrlHintEnable: '按住 Ctrl 暫時啟用強磁吸',
  ctrlHintDisable: '按住 Ctrl 暫時關閉磁吸',
  modeOff: '磁吸已關閉',
  actionLabel: '{mode}（{hint}）',
}
