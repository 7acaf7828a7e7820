/**
 * English units start with a space, so 5 followed by minute reads "5 min".
 */
export default {
  unit: { minute: ' min', hour: ' h', day: ' d', week: ' wk', month: ' mo' },
}
