export const learningCenter = {
  categories: { candlestick: { label: 'Candles', description: 'What one, two and three candles say' } },
  difficulty: { easy: 'Easy', medium: 'Medium', hard: 'Hard' },
  lessons: {
    'candle-anatomy': {
      title: 'One candle',
      subtitle: 'Four prices in one shape',
      brief:
        'A candle tells how a stretch of time went: where it opened, how high and low the price got, where it closed. The thick body runs from open to close, the thin shadows reach the high and the low.',
      keyPoints: {
        '1': 'A close above the open makes a rising candle, one below a falling one',
        '2': 'A daily candle is one day, a 15-minute one a quarter of an hour',
      },
      tradingTips: { '1': 'Which colour means rising can be changed in the settings' },
    },
    'long-candles': {
      title: 'Long candles',
      subtitle: 'One side had it all its way',
      brief:
        'This body is more than twice as long as usual. All the time the price went almost only one way: somebody was in a hurry, and not with a small order.',
      explanation: { '1': 'It often follows news, or comes when the price leaves a quiet range.' },
      keyPoints: { '1': 'It is measured against its own last twenty bars, not against other stocks' },
      tradingTips: { '1': 'Whoever follows at its end is farthest from a sensible stop; many wait for its middle' },
    },
    hammer: {
      title: 'Hammer',
      subtitle: 'It fell, and was bought back',
      brief:
        'The price fell far, yet closed near the top of its range. The long lower shadow is ground that sellers reached and could not hold.',
      explanation: {
        '1': 'The same shape after a rise is called a hanging man: for the first time somebody sold in earnest up there.',
      },
      keyPoints: {
        '1': 'The lower shadow is at least twice the body, and there is hardly an upper one',
        '2': 'The body’s colour matters little',
      },
      tradingTips: {
        '1': 'Only a higher close of the next bar shows that others follow',
        '2': 'The longer the shadow, the farther a stop below the low',
      },
    },
    'inverted-hammer': {
      title: 'Inverted hammer',
      subtitle: 'It rose, and was pushed back',
      brief:
        'After a fall, buyers drove the price up for the first time, though they could not hold it. The shadow shows that somebody tried; a second try next day would change the picture.',
      explanation: {
        '1': 'After a rise the same shape is a shooting star and says the opposite: nobody buys up there any more.',
      },
      keyPoints: {
        '1': 'A small body at the bottom, and an upper shadow of at least twice its size',
        '2': 'Look at what came before, then name it',
      },
      tradingTips: { '1': 'Those who trade it mostly wait until the next bar passes half of the shadow' },
    },
    doji: {
      title: 'Doji',
      subtitle: 'Open and close in one place',
      brief:
        'The whole time has passed, and the price is back where it began. Both sides did their part, and neither gained.',
      explanation: {
        '1': 'The shadows tell how far they fought: long ones at both ends mean the fiercest fight; a lower one alone, that buyers won the ground back; an upper one alone, that sellers did.',
      },
      keyPoints: { '1': 'The body is less than a tenth of the whole', '2': 'It deserves attention after a long move' },
      tradingTips: {
        '1': 'It speaks of doubt, not of a direction; the next bar gives that',
        '2': 'When little is traded, doji are everywhere',
      },
    },
    'spinning-top': {
      title: 'Spinning top',
      subtitle: 'A small body between equal shadows',
      brief:
        'The price tried both ways and in the end moved only a little. There is slightly more of a result than in a doji, but no more than that.',
      keyPoints: {
        '1': 'The body takes between a tenth and three tenths of the whole',
        '2': 'Several in a row show a market that waits for something',
      },
      tradingTips: {
        '1': 'Many take the highs and lows of such bars as borders, and wait until the price leaves them',
      },
    },
    marubozu: {
      title: 'Marubozu',
      subtitle: 'One direction from start to end',
      brief:
        'No shadows: it opened at one end and closed at the other. The price never went to the other side of its open, and nobody took profits before the close.',
      keyPoints: {
        '1': 'Each shadow is less than a twentieth of the body',
        '2': 'A day at the price limit can look the same; then it is the rule, not the trading',
      },
      tradingTips: { '1': 'Early in a move it is strength; late in one it may be the last to join' },
    },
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
    stars: {
      title: 'Morning and evening star',
      subtitle: 'One way, a pause, the other way',
      brief:
        'After a long fall comes a small bar: sellers are out of strength. The third, a long rising one, takes back most of what the first had lost. Three bars tell how the lead changes hands.',
      explanation: { '1': 'At the right is its mirror after a rise, the evening star.' },
      keyPoints: {
        '1': 'The middle body is less than a third of each neighbour’s',
        '2': 'Gaps around the star are not needed',
      },
      tradingTips: { '1': 'It is complete only at the third close, when the price is far from the low already' },
    },
    'soldiers-crows': {
      title: 'Three soldiers, three crows',
      subtitle: 'Three alike, step by step',
      brief:
        'Each bar opens inside the body before and closes higher. Buyers are in no hurry, but they come every day.',
      explanation: { '1': 'Three black crows are the same thing on the way down.' },
      keyPoints: {
        '1': 'Shadows are short: the nearer the closes to the highs, the better',
        '2': 'After a quiet time or a fall it may be a beginning',
      },
      tradingTips: {
        '1': 'After three bars the price has gone some way, and it often comes back a little',
        '2': 'If each body is shorter than the last, strength is in fact fading',
      },
    },
    'three-inside': {
      title: 'Three inside up and down',
      subtitle: 'A harami with its confirmation',
      brief:
        'The first two are a harami: the fall stops inside the large bar. The third closes above the first one’s open, and the pause becomes a turn.',
      keyPoints: {
        '1': 'The second body lies wholly inside the first',
        '2': 'The third must close beyond the first body',
      },
      tradingTips: { '1': 'Somewhat more reliable than the harami alone, at the price of one bar' },
    },
    'three-methods': {
      title: 'Three methods',
      subtitle: 'One step, a rest, one more step',
      brief:
        'After a long rising bar, three small ones drift back, yet never leave its range. Nobody is in a hurry to get out; then buyers go on.',
      keyPoints: {
        '1': 'The middle bars all stay between the first one’s high and low',
        '2': 'It continues a move and doesn’t turn it',
      },
      tradingTips: { '1': 'Below the first low, the rest has become a retreat' },
    },
    'abandoned-baby': {
      title: 'Abandoned baby',
      subtitle: 'A doji cut off by two gaps',
      brief:
        'The price gaps down, stands still, and gaps up again. All who sold at the lowest prices are left behind at once.',
      keyPoints: {
        '1': 'Not even the shadows of the middle bar touch its neighbours',
        '2': 'Very rare, and almost unknown where trading never stops',
      },
      tradingTips: {
        '1': 'The gaps may only be the timing of news; once the second is filled, the pattern has failed',
      },
    },
    'shrinking-reversal': {
      title: 'Fading, then turning',
      subtitle: 'Ever smaller bars, then a strong one back',
      brief:
        'The fall goes on, yet each bar is shorter than the last: fewer and fewer want to sell so low. When a long rising bar comes, nobody stands in its way.',
      keyPoints: {
        '1': 'What shrinks are the bodies, not the price',
        '2': 'The last bar is long and goes the other way',
      },
      tradingTips: { '1': 'Without the last bar, small bodies may only be a quiet hour' },
    },
    'start-1': { title: 'Opening Kestrune for the first time' },
  },
  ui: { firstVisit: 'New to Kestrune?', subtitle: 'Kestrune · Workbench guide' },
}
