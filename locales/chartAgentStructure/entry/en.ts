/**
 * English texts for starting a structure analysis, with a shorter caption.
 */
export default {
  caption: 'Direction, strength and levels on several timeframes',
  title: 'Analyze the structure',
  captionShort: 'Several timeframes at once',
  serverNote: 'The Agent reads the bars itself',
}
