export default {
  title: 'Update the app to go on using the Agent',
}
