/**
 * English texts for watchlist groups. In the title {name} owns the groups; in rename and delete it
 * is the group itself.
 */
export default {
  sheetTitle: 'Groups of {name}',
  emptyDesc: 'No groups yet. Create one below.',
  renameAria: 'Rename {name}',
  delete: 'Delete',
  deleteAria: 'Delete {name}',
  deleteConfirm: 'Delete now',
  namePlaceholder: 'New group',
  create: 'Create',
}
