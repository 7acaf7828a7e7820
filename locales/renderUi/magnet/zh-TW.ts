export default {
  ctrlHintEnable: '按住 Ctrl 暫時啟用強磁吸',
  ctrlHintDisable: '按住 Ctrl 暫時關閉磁吸',
}
