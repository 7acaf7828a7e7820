export default {
  symbolCatalog: {
    autoSwitched: '{name} is no longer listed. Another instrument has been opened.',
  },
}
