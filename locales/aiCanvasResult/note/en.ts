export default {
  holdings: 'Record holdings',
  consent: 'Allow the model',
}
