export default {
  invalidSpec: 'The screening conditions could not be read',
}
