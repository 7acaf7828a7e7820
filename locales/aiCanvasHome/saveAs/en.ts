/**
 * English text for saving an answer as a canvas, with separate reasons for refusal. An unfinished
 * answer can be saved later, an unsavable one cannot; listSep keeps its trailing space.
 */
export default {
  button: 'Save as canvas',
  pending: 'Turning this answer into a line…',
  unsavable: "This turn can't be saved as a canvas",
  inProgress: 'Save after it finishes answering',
  notFound: 'That answer was not found',
  disabled: 'The review canvas is not open yet',
  failed: 'Could not save it this time; try again later',
  mobile: 'Save it on a computer',
  listSep: '; ',
}
