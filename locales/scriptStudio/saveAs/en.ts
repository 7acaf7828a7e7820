export default {
  title: 'Save script',
  basedOnTemplate: 'Saves your own copy of "{name}".',
  customHint: 'The script is added to My scripts.',
  scriptName: 'Name',
  namePlaceholder: 'Name of the script',
}
