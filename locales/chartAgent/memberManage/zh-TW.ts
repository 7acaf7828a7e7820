export default {
  undoUnavailable: '無法從這裡復原這次變更',
}
