/**
 * Words the help menu and its entries in English. {shortcut} in shortcutsDesc leaves the key
 * combination to be filled in, so a changed binding needs no new translation.
 */
export default {
  guideTitle: 'Help',
  help: 'First steps, shortcuts and support',
  openMenuAria: 'Open the help menu',
  menuAria: 'Help',
  firstStepsDesc: 'A short list of things to try',
  shortcutsTitle: 'Keyboard shortcuts',
  shortcutsDesc: 'All keys at a glance · {shortcut}',
  whatsNewDesc: 'Notes on the latest release',
  ticketsDesc: 'Write down a request, a bug or a question',
}
