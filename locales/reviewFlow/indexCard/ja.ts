export default {
  historical: '{date}の終値',
}
