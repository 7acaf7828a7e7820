export const learningCenter = {
  categories: { candlestick: { label: 'Candles', description: 'What one, two and three candles say' } },
  difficulty: { easy: 'Easy', medium: 'Medium', hard: 'Hard' },
  lessons: {
    engulfing: {
      title: 'Engulfing',
      subtitle: 'The second bar covers the first',
      brief:
        'Sellers still had the first bar. The next one opens lower and closes above the first one’s open: buyers took back all that was lost, and went on.',
      explanation: {
        '1': 'The bearish case is its mirror: a rising bar, then a longer falling one that covers its whole body.',
      },
      keyPoints: {
        '1': 'Only the bodies count, not the shadows',
        '2': 'The longer the second body against the first, the bigger the change',
        '3': 'It can only turn a trend that was there before',
      },
      tradingTips: {
        '1': 'Many put the stop beyond the low of both bars; the longer the bars, the more is at risk',
        '2': 'In a sideways market it is everywhere, and mostly means nothing',
      },
    },
    'dark-cloud-cover': {
      title: 'Dark cloud cover',
      subtitle: 'A high open, then a fall into the lower half',
      brief:
        'After a rise the price opens above the last high, as if it went on. Then it falls and closes below the middle of the first body: all who bought at the open are losing.',
      explanation: {
        '1': 'Its mirror is the piercing line: a low open, then a close in the upper half of the falling bar before.',
      },
      keyPoints: {
        '1': 'It must close beyond half of the first body',
        '2': 'It doesn’t cover the whole body; then it would be engulfing',
      },
      tradingTips: {
        '1': 'It needs a gap, so markets that never close rarely show it',
        '2': 'Once the price is back above the second high, the idea has failed',
      },
    },
    tweezers: {
      title: 'Tweezers',
      subtitle: 'Two bars stop at the same price',
      brief:
        'Two neighbouring bars have the same low. The price could not fall further the first time, nor the second: somebody buys there.',
      explanation: { '1': 'With equal highs it is a tweezer top: somebody sells there.' },
      keyPoints: {
        '1': 'The ends of the shadows count, not the closes',
        '2': 'One pair says little alone; at an earlier support it weighs more',
      },
      tradingTips: { '1': 'Its stop is close, which is its merit; too close, and ordinary noise reaches it' },
    },
    harami: {
      title: 'Harami',
      subtitle: 'A small bar inside a large one',
      brief:
        'A long falling bar, then a small rising one inside its body. Sellers have stopped pushing, and buyers haven’t begun.',
      explanation: { '1': 'It speaks of a pause, not yet of a turn. In the bearish case the colours are swapped.' },
      keyPoints: {
        '1': 'The small body lies wholly inside the large one',
        '2': 'Weaker than engulfing: nobody has won anything back',
      },
      tradingTips: { '1': 'Many wait for a close beyond the large bar; by then part of the move is gone' },
    },
    'gap-up': {
      title: 'Gap up',
      subtitle: 'An empty space between two bars',
      brief:
        'The whole second bar stands above the first one’s high. Nobody traded in between: news or orders came while the market was closed, and the open jumped over it.',
      explanation: {
        '1': 'Here the second bar falls: after the jump nobody followed. Whether the gap holds, the next bars tell.',
      },
      keyPoints: {
        '1': 'It runs from the first high to the second low',
        '2': 'Dividends and contract changes leave gaps too, without any trading behind them',
      },
      tradingTips: {
        '1': 'Its upper edge often serves as support; once the price is back in the gap, that support is gone',
      },
    },
    counterattack: {
      title: 'Counterattack lines',
      subtitle: 'Opposite bars that close at one price',
      brief:
        'After a fall the second bar opens far lower, which looks worse. Then buyers bring the price back to the close before. Nobody has won, but the sellers’ jump came to nothing.',
      keyPoints: {
        '1': 'Both closes are nearly equal',
        '2': 'Weaker than a piercing line, since it doesn’t close inside the first body',
      },
      tradingTips: { '1': 'It is rare and easily misread; most take it only as a reason to look closer' },
    },
    'start-1': { title: 'Opening Kestrune for the first time' },
  },
  ui: { firstVisit: 'New to Kestrune?', subtitle: 'Kestrune · Workbench guide' },
}
