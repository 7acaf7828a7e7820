/**
 * English names for three areas of the app: account, workspace and training.
 */
export default {
  accountCenter: 'Account',
  workspace: 'Workspace',
  training: 'Training',
}
