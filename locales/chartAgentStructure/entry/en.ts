export default {
  caption: 'Direction, strength and levels on several timeframes',
  title: 'Analyze the structure',
  captionShort: 'Several timeframes at once',
  serverNote: 'The agent reads the bars itself',
}
