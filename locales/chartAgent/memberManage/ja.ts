export default {
  undoUnavailable: 'この変更はここから元に戻せません',
}
