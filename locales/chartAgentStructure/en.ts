export default {
  presetQuestion: 'Analyze the structure of this chart',
}
