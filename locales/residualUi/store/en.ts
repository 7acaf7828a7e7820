/**
 * English fallback names and error texts for sign-out, templates and chart imports.
 * jsonParseFailed means the text is not JSON, while exportInvalidJson means the JSON has the wrong
 * form. importedSuffix has no leading space of its own.
 */
export default {
  logoutCredentialFailed: 'Your sign-in could not be removed from this device. Try again or restart the app.',
  importedSuffix: '(imported)',
  groupUnnamed: 'Untitled group',
  templateUnnamed: 'Untitled template',
  templateInvalidFormat: 'This file holds no template',
  templateIncomplete: 'The template is incomplete',
  templateTooLarge: 'A template can hold up to {limit} indicators',
  jsonParseFailed: 'The file is not valid JSON',
  exportParseFailed: 'The file could not be read',
  exportInvalidJson: 'The JSON has the wrong form',
  exportInvalidFile: 'This is not a chart export file',
}
