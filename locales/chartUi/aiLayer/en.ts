/**
 * English texts for the Agent's chart marks; clearConfirm asks for a second click before clearing.
 */
export default {
  aria: 'Marks of the Agent',
  title: 'Agent marks {count}',
  titleHidden: 'Agent marks {count}, hidden',
  hide: 'Hide Agent marks',
  show: 'Show Agent marks',
  clear: 'Clear Agent marks',
  clearConfirm: 'Click again to clear',
  clearHistory: 'Clear Agent marks',
}
