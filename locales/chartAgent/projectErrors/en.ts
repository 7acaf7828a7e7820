/**
 * English failure messages for project operations; undoFailed concerns restoring a project.
 */
export default {
  listFailed: 'Failed to load the projects',
  createFailed: 'The project was not created',
  renameFailed: 'The project was not renamed',
  deleteFailed: 'The project was not deleted',
  undoFailed: 'The project was not restored',
}
