export default {
  accountCenter: 'Account',
  workspace: 'Workspace',
}
