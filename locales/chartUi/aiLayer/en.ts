export default {
  aria: 'Marks of the agent',
  title: 'Agent marks {count}',
  titleHidden: 'Agent marks {count}, hidden',
  hide: 'Hide agent marks',
  show: 'Show agent marks',
  clear: 'Clear agent marks',
  clearConfirm: 'Click again to clear',
  clearHistory: 'Clear agent marks',
}
