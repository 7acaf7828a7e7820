/**
 * English texts showing what a request rests on: quoted words or a suggested question.
 */
export default {
  expired: 'The time to confirm has passed. Ask again.',
  quote: 'You wrote "{quote}"',
  basis: {
    followUp: 'From a suggested question',
  },
}
