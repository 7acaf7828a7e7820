export default {
  basePartial: 'Some figures are missing',
}
