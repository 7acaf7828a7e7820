/**
 * Holds the learning center's English wording as one plain object, without logic or placeholders.
 * Its text is found by key, so renaming a category, action or lesson id breaks whatever looks it
 * up. A lesson names neither its category nor its difficulty. Each lesson has a title, subtitle,
 * brief and keyPoints, while explanation and tradingTips may be absent, as both are in start-3, so
 * readers must allow for undefined. Numbered texts are objects keyed from '1' without holes, not
 * arrays: they have no length, but integer-like keys enumerate in ascending order. Some briefs
 * quote figures from their drawing, such as the POC at 17, so both must change together.
 */
export const learningCenter = {
  categories: {
    start: { label: 'Getting started', description: 'Find your way around the workbench' },
    basics: { label: 'Basics', description: 'What to know before you read a chart' },
    candlestick: { label: 'Candles', description: 'What one, two and three candles say' },
    reversal: { label: 'Reversals', description: 'How a trend ends' },
    continuation: { label: 'Continuation', description: 'A trend rests, and goes on' },
    trendIndicators: { label: 'Trend indicators', description: 'What the lines on a chart tell' },
    oscillators: { label: 'Oscillators', description: 'How far a move has stretched' },
    volumeIndicators: { label: 'Volume indicators', description: 'What the volume gives away' },
    volumeAnalysis: { label: 'Volume analysis', description: 'How many go along with a move' },
    smartMoney: { label: 'Smart money', description: 'Where large players may have left traces' },
    chanLun: { label: 'ChanLun', description: 'From local highs to pivot zones' },
    strategy: { label: 'Strategies', description: 'Turn an idea into a rule, and test it' },
    statistics: { label: 'Statistics', description: 'When far is far, and rare is rare' },
  },
  difficulty: { easy: 'Easy', medium: 'Medium', hard: 'Hard' },
  actions: {
    'open-stock-picker': 'Choose an instrument',
    'add-watchlist': 'Open the watchlist',
    'open-alert-create': 'Open the alerts',
    'open-replay': 'Start a replay',
    'advanced-indicators:open-menu': 'Open the analyses',
    'open-script-editor': 'Open the script studio',
    'indicator:open-picker': 'Open the indicators',
  },
  lessons: {
    'candle-parts': {
      title: 'The parts of a candle',
      subtitle: 'Where each of the four prices is',
      brief:
        'A chart is a row of such blocks. Find the high, the low, the open and the close first; many later lessons are about how these four stand to each other.',
      keyPoints: {
        '1': "A rising candle closes at its body's top, a falling one at the bottom",
        '2': 'Where a shadow reaches, the price has been but did not stay',
      },
    },
    'trend-types': {
      title: 'Three kinds of trend',
      subtitle: 'Up, down and sideways',
      brief:
        'Watch where the highs and lows go. Both higher each time: up. Both lower: down. Both at about the same height: sideways.',
      explanation: { '1': 'HH is a higher high, HL a higher low; LH and LL are their lower counterparts.' },
      keyPoints: {
        '1': 'One stock can rise by the week and fall by the day',
        '2': 'The first lower low in a rise is a warning, not a verdict',
      },
      tradingTips: { '1': 'Trading with the trend makes it easier to see when you are wrong' },
    },
    'support-resistance': {
      title: 'Support and resistance',
      subtitle: 'Where the price stops again and again',
      brief:
        'At the lower line somebody buys, at the upper one somebody sells. They remember the last time, and so they wait there again.',
      keyPoints: {
        '1': 'Each is a zone rather than a thin line',
        '2': 'Once broken, support often becomes resistance, and the other way round',
      },
      tradingTips: { '1': 'Each touch uses up some of the orders that wait there' },
    },
    balance: {
      title: 'Buyers and sellers',
      subtitle: 'Why a price moves',
      brief:
        'Each trade has a buyer and a seller, and the same number of shares on both sides. What differs is who is in a hurry: whoever must buy pays more, and the price goes up.',
      keyPoints: { '1': '"More buyers" really means more people who are ready to pay more' },
      tradingTips: { '1': 'Seeing who is in a hurry helps more than guessing at news' },
    },
    'price-volume': {
      title: 'Price and volume',
      subtitle: 'What eight combinations say',
      brief:
        'The price tells the direction, the volume how many go along. A rise on high volume has followers; one on low volume may only lack sellers.',
      keyPoints: {
        '1': 'High or low is meant against its own last days',
        '2': 'A huge volume after a long rise is often the last ones joining',
      },
      tradingTips: { '1': 'Index changes and dividend days bring volume that tells nothing' },
    },
    'volume-levels': {
      title: 'Volume at each price',
      subtitle: 'At which prices people bought',
      brief:
        'Each bar at the right shows how much was traded at one price. The longer it is, the more people hold shares from there, and the more happens when the price comes back.',
      keyPoints: {
        '1': 'Bars above the price belong to people who wait to get out without a loss',
        '2': 'Where little was traded, the price often moves fast',
      },
      tradingTips: { '1': "It keeps changing, since today's trades rewrite it too" },
    },
    'intraday-chart': {
      title: 'The intraday chart',
      subtitle: "A day's price and its average",
      brief:
        'The solid line is the price, the dashed curve the average of all trades of the day. While the price stays above it, most who bought today are ahead and in no hurry to sell.',
      keyPoints: {
        '1': "The level line is yesterday's close, from which the change is counted",
        '2': 'The columns below are the volume of each stretch of time',
      },
      tradingTips: { '1': 'Most happens near the open and the close; small moves between mostly mean little' },
    },
    'exit-lines': {
      title: 'Three ways to place an exit',
      subtitle: 'Fixed, trailing, close behind',
      brief:
        'Before you buy, decide at which price you would be wrong. A fixed line stays; a trailing one only moves up; one that follows closely keeps most of the gain, and is the first to be hit by a small swing.',
      keyPoints: { '1': 'A trailing line never moves down', '2': 'The farther the line, the smaller the position' },
      tradingTips: { '1': 'When the price gaps, the exit comes at a worse price than the line' },
    },
    'position-sizing': {
      title: 'Buying in parts',
      subtitle: 'Most first, or equal parts',
      brief:
        'Adding while the price rises lifts your average cost. With the largest part first it stays low; with three equal parts, the last one pulls it up.',
      keyPoints: {
        '1': 'The percentages are examples; what matters is that each is smaller',
        '2': 'Before adding, the part before should be in profit',
      },
      tradingTips: {
        '1': 'Buying more while it falls is another matter: it can turn a small mistake into a large one',
      },
    },
    'risk-reward': {
      title: 'Risk and reward',
      subtitle: 'What you lose when wrong, and gain when right',
      brief:
        'From the entry to the stop is what you are ready to lose, to the target what you hope to gain. With twice as much to gain, being right a little more than once in three is enough.',
      keyPoints: {
        '1': 'Set the stop first, then see whether the target is far enough',
        '2': 'The farther the target, the less often it is reached',
      },
      tradingTips: { '1': 'A stop set closer for a nicer ratio is simply hit more often' },
    },
    'market-cycle': {
      title: 'The moods of a market',
      subtitle: 'From doubt to greed and back',
      brief:
        'People believe in a rise only after it has gone some way, and are surest at the top. On the way down it is the same: when fear is greatest, most of the fall is often over.',
      keyPoints: {
        '1': 'No two rounds are alike, yet the order of moods is',
        '2': 'Your own mood is on this curve too; write it down and you will see it',
      },
      tradingTips: { '1': 'It is clear only afterwards, and no help in choosing a day' },
    },
    'candle-anatomy': {
      title: 'One candle',
      subtitle: 'Four prices in one shape',
      brief:
        'A candle tells how a stretch of time went: where it opened, how high and low the price got, where it closed. The thick body runs from open to close, the thin shadows reach the high and the low.',
      keyPoints: {
        '1': 'A close above the open makes a rising candle, one below a falling one',
        '2': 'A daily candle is one day, a 15-minute one a quarter of an hour',
      },
      tradingTips: { '1': 'Which color means rising can be changed in the settings' },
    },
    'long-candles': {
      title: 'Long candles',
      subtitle: 'One side had it all its way',
      brief:
        'This body is more than twice as long as usual. From start to end the price went almost only one way: somebody was in a hurry, and not with a small order.',
      explanation: { '1': 'It often follows news, or comes when the price leaves a quiet range.' },
      keyPoints: { '1': 'It is measured against its own last twenty bars, not against other stocks' },
      tradingTips: {
        '1': 'Whoever follows at its end is farthest from a sensible stop; many wait for a return to its middle',
      },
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
        '2': "The body's color matters little",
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
      subtitle: 'A small body between similar shadows',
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
        "The first bar still belonged to the sellers. The next one opens lower and closes above the first one's open: buyers took back all that was lost, and went on.",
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
        '2': "It doesn't cover the whole body; then it would be engulfing",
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
        'Two neighboring bars have almost the same low. The price could not fall further the first time, nor the second: somebody buys there.',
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
        'A long falling bar, then a small rising one inside its body. Sellers have stopped pushing, and buyers have only just begun.',
      explanation: { '1': 'It speaks of a pause, not yet of a turn. In the bearish case the colors are swapped.' },
      keyPoints: {
        '1': 'The small body lies wholly inside the large one',
        '2': 'Weaker than engulfing: buyers have won back only a part',
      },
      tradingTips: { '1': 'Many wait for a close beyond the large bar; by then part of the move is gone' },
    },
    'gap-up': {
      title: 'Gap up',
      subtitle: 'An empty space between two bars',
      brief:
        "The whole second bar stands above the first one's high. Nobody traded in between: news or orders came while the market was closed, and the open jumped over it.",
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
        "After a fall the second bar opens far lower, which looks worse. Then buyers bring the price back to the close before. Nobody has won, but the sellers' jump came to nothing.",
      keyPoints: {
        '1': 'Both closes are nearly equal',
        '2': "Weaker than a piercing line, since it doesn't close inside the first body",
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
        '1': "The middle body is less than a third of each neighbor's",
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
        "The first two are a harami: the fall stops inside the large bar. The third closes above the first one's open, and the pause becomes a turn.",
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
        '1': "The middle bars all stay between the first one's high and low",
        '2': "It continues a move and doesn't turn it",
      },
      tradingTips: { '1': 'Below the low of the first bar, the rest has become a retreat' },
    },
    'abandoned-baby': {
      title: 'Abandoned baby',
      subtitle: 'A doji cut off by two gaps',
      brief:
        'The price gaps down, stands still, and gaps up again. All who sold at the lowest prices are left behind at once.',
      keyPoints: {
        '1': 'Not even the shadows of the middle bar touch its neighbors',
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
    'head-shoulders': {
      title: 'Head and shoulders',
      subtitle: 'Three tops, the middle one highest',
      brief:
        'Buyers reach a new high once more, and the next try falls short of it. When the price closes below the neckline, those who bought late start to sell.',
      keyPoints: {
        '1': 'The head stands clear of both shoulders, which are about equal',
        '2': 'Without a close below the neckline it is only three tops',
      },
      tradingTips: { '1': 'Many wait for the price to come back to the neckline; often it never does' },
    },
    'double-top': {
      title: 'Double top',
      subtitle: 'Two tries at the same high',
      brief:
        'At the first top somebody sells; when the price returns there, they are still selling. Once the low between is lost, all who bought at either top are losing.',
      explanation: { '1': 'Upside down it is a double bottom.' },
      keyPoints: {
        '1': 'The farther apart the tops, the more they weigh',
        '2': 'It is complete only below the low between them',
      },
      tradingTips: { '1': 'Until then it looks like any sideways range' },
    },
    'triple-top': {
      title: 'Triple top',
      subtitle: 'Three tries, and no way through',
      brief:
        'Three times the price reaches one height, three times it is sent back. Each try costs buyers some patience; when the support gives way, few are left to buy.',
      keyPoints: {
        '1': 'The three tops are about equally high',
        '2': 'Once truly broken upwards, the same height often supports',
      },
      tradingTips: { '1': 'Those who sell early put the stop above the highest of the tops' },
    },
    rounding: {
      title: 'Rounding turns',
      subtitle: 'No single day turns it, and yet it turns',
      brief:
        'The rise slows day by day, rests, and becomes a fall that speeds up. There is no news and no panic, only ever fewer people who want to buy.',
      explanation: { '1': 'Its mirror is the rounding bottom, which often takes longer.' },
      keyPoints: { '1': 'Both flanks are about equally high', '2': 'Volume often shrinks first and grows later' },
      tradingTips: { '1': 'It has no clear trigger, which makes a stop hard to place' },
    },
    'v-reversal': {
      title: 'V reversal',
      subtitle: 'Down fast, and up as fast',
      brief:
        'Panic drives the price down, and at some point there are suddenly no sellers left. There is no rest and no second chance: it turns at once.',
      keyPoints: { '1': 'Both legs are about equally steep', '2': 'The low is a single bar' },
      tradingTips: { '1': 'Most who try to buy such a low are merely early' },
    },
    island: {
      title: 'Island reversal',
      subtitle: 'A few bars between two gaps',
      brief:
        'The price gaps up, stays there for some days, and gaps down again. All who bought in these days and still hold are suddenly losing.',
      keyPoints: { '1': 'Both gaps lie at about the same prices', '2': 'The smaller the island, the sharper the turn' },
      tradingTips: { '1': 'Once the second gap is filled, the idea has failed' },
    },
    diamond: {
      title: 'Diamond',
      subtitle: 'It opens, then closes',
      brief:
        'First the swings widen and everybody wants to be right; then they narrow and nobody wants to act. Once it has closed, the price often leaves at once.',
      keyPoints: {
        '1': 'Rare, and the easiest pattern to see where there is none',
        '2': 'After a rise it is a top; it exists after a fall too',
      },
      tradingTips: { '1': 'Waiting for a close outside its lines avoids some false starts' },
    },
    'ascending-triangle': {
      title: 'Ascending triangle',
      subtitle: 'Rising lows under one flat top',
      brief:
        'Somebody keeps selling at one price. At each dip buyers come in earlier than before; once those orders are filled, the price often goes up.',
      explanation: { '1': 'The descending triangle is its mirror: a flat floor and falling tops.' },
      keyPoints: { '1': 'The top is touched at least two or three times', '2': 'Only a close above it is a breakout' },
      tradingTips: { '1': 'Falling back after a breakout is common; many put the stop below the last low' },
    },
    'symmetrical-triangle': {
      title: 'Symmetrical triangle',
      subtitle: 'Both sides give way',
      brief: 'Highs fall and lows rise. Both sides wait and trade less and less, until one of them moves.',
      keyPoints: {
        '1': 'It names no direction, though more often the old trend goes on',
        '2': 'If it reaches its tip without a move, little usually comes of it',
      },
      tradingTips: { '1': 'Trading inside it earns small swings and pays fees for each' },
    },
    flags: {
      title: 'Flags',
      subtitle: 'A rush, then a short rest',
      brief:
        'First the price rushes up a pole, then it drifts back in a small channel. Those who gained sell some, those who missed it buy, and it goes on.',
      keyPoints: {
        '1': 'The flag is short and drifts against the pole',
        '2': 'If it gives back more than half of the pole, it is no flag',
      },
      tradingTips: { '1': "A common estimate is another pole's length; it is no more than that" },
    },
    wedges: {
      title: 'Wedges',
      subtitle: 'Still rising, ever narrower',
      brief:
        'Both lines rise, the lower one faster. Each new high is only a little above the last: buyers push as before and gain less.',
      explanation: { '1': 'The falling wedge is its mirror and more often ends upwards.' },
      keyPoints: { '1': 'Both lines go the same way, and would meet', '2': 'It mostly breaks against its slope' },
      tradingTips: { '1': 'Until it breaks, the rise can go on longer than expected' },
    },
    rectangle: {
      title: 'Rectangle',
      subtitle: 'Back and forth between two prices',
      brief:
        "Somebody sells at the top and somebody buys at the bottom, and neither gives way. The price goes back and forth until one side's orders are used up.",
      keyPoints: {
        '1': 'Both edges are touched at least twice',
        '2': 'The longer it lasts, the stronger the move that ends it often is',
      },
      tradingTips: { '1': 'It often comes back to the edge; if that holds, it says more than the first break' },
    },
    'cup-handle': {
      title: 'Cup and handle',
      subtitle: 'A slow return, then a short rest',
      brief:
        'It takes long until the price is back at its old high. Those who were trapped there sell with relief, which makes the handle; once they are out, few stand in the way.',
      keyPoints: {
        '1': 'The cup has a round bottom, not a sharp one',
        '2': 'The handle gives back at most half of the cup',
      },
      tradingTips: { '1': 'It takes weeks or months; on short timeframes it is mostly chance' },
    },
    channels: {
      title: 'Channels',
      subtitle: 'A trend between two parallels',
      brief:
        'The price rises between two parallels: at the upper one it rests, at the lower one somebody buys. The rhythm is steady, and everybody knows where it lies.',
      keyPoints: {
        '1': 'Each line needs two points, and three to be trusted',
        '2': 'A rise that no longer reaches the upper line is often the first sign of weakness',
      },
      tradingTips: { '1': "Most trade with the channel's direction, not against it" },
    },
    'ma-cross': {
      title: 'Moving-average cross',
      subtitle: 'The fast line crosses the slow one',
      brief:
        'The fast line is the average close of the last 5 bars, the slow one that of 20. When the fast line climbs above the slow one, people have lately paid more than before: a golden cross. The other way round it is a death cross.',
      keyPoints: {
        '1': 'The lines follow the price: by the time they cross, it has long turned',
        '2': 'In a sideways market they cross again and again, mostly for nothing',
      },
      tradingTips: {
        '1': 'Many take only crosses that agree with the longer timeframe; there are fewer, and some still fail',
      },
    },
    'macd-cross': {
      title: 'MACD cross',
      subtitle: 'A fall loses its speed',
      brief:
        'DIF is the distance between a fast and a slow average, DEA the average of DIF. The bars are twice the gap between the two: first they shrink, then DIF crosses DEA.',
      keyPoints: {
        '1': 'A cross below zero says that the fall slows down, not yet that a rise has begun',
        '2': 'Only when DIF rises above zero is the fast average above the slow one again',
      },
      tradingTips: { '1': 'In a quiet market both lines wind around zero, and a cross says little' },
    },
    'bollinger-squeeze': {
      title: 'Bollinger squeeze',
      subtitle: 'First quiet, then a large move',
      brief:
        'The middle line is the average of 20 bars, and the bands lie two standard deviations from it. While the price is quiet they come together; when it runs off they open.',
      keyPoints: {
        '1': 'A squeeze says that a move may come, not which way',
        '2': 'In a strong trend the price runs along a band; touching it does not mean a turn',
      },
      tradingTips: {
        '1': 'The first move after a squeeze is often false; many wait for a close outside the bands and put the stop beyond the middle line',
      },
    },
    'parabolic-sar': {
      title: 'Parabolic SAR',
      subtitle: 'Dots that follow the price ever closer',
      brief:
        'Each bar has a dot that trails behind the trend. When the price touches it, the trend counts as over, and the dots begin anew on the other side.',
      keyPoints: {
        '1': 'The more new highs a rise makes, the faster the dots catch up',
        '2': 'In a sideways market they flip every few bars, and following each flip costs a little',
      },
      tradingTips: { '1': 'Many use the dots as a trailing stop only, not to find an entry' },
    },
    'adx-strength': {
      title: 'ADX: how strong a trend is',
      subtitle: 'It tells the strength, not the direction',
      brief:
        'The higher the ADX, the more steadily the price goes one way. By custom, a trend begins above 25. Where it goes is told by +DI and -DI: whichever is on top.',
      keyPoints: {
        '1': 'In a steep fall the ADX rises too',
        '2': 'A falling ADX means a weaker trend, not necessarily a turn',
      },
      tradingTips: { '1': 'While the ADX is low, many leave trend signals alone, since most of them fail' },
    },
    'dmi-cross': {
      title: '+DI and -DI',
      subtitle: 'Which side is ahead',
      brief:
        '+DI measures how far each high goes above the one before, -DI how far each low goes below. The side whose line is on top gets farther.',
      keyPoints: {
        '1': 'The farther apart the lines are, the clearer the lead',
        '2': 'When they wind around each other, nobody leads',
      },
      tradingTips: { '1': 'Many count a cross only while the ADX rises; that makes them later' },
    },
    'ichimoku-cloud': {
      title: 'Ichimoku cloud',
      subtitle: 'Above, inside or below the cloud',
      brief:
        'The conversion line is the middle between the high and low of 9 bars, the base line that of 26. The cloud lies between two leading spans. With the price above it, and the conversion line above the base line, the trend is up.',
      keyPoints: {
        '1': 'While the price is inside the cloud, the direction is open',
        '2': 'On a chart the cloud is drawn 26 bars ahead, so you see what lies before the price',
      },
      tradingTips: {
        '1': 'In a sideways market the price keeps running through the cloud; it serves better in a trend',
      },
    },
    'atr-stop': {
      title: 'A stop by ATR',
      subtitle: 'Farther away than the usual swing',
      brief:
        'The ATR is how far a bar usually moves. A stop that is nearer can be hit by any ordinary bar. Here it stands two ATR below the entry.',
      keyPoints: {
        '1': 'The ATR tells the size of the moves, not their direction',
        '2': 'The wilder the market, the farther the stop, and the smaller the position',
      },
      tradingTips: { '1': 'When the price gaps, the exit comes at a worse price than the stop' },
    },
    'rsi-bands': {
      title: 'RSI: high and low',
      subtitle: 'Has it lately risen or fallen more',
      brief:
        'The RSI compares how much the price lately rose with how much it fell: 100 if it only rose, 0 if it only fell, 50 if both were equal. By custom, above 70 is overbought and below 30 oversold.',
      keyPoints: {
        '1': 'Overbought does not mean that it must fall: in a strong rise the RSI can stay above 70 for long',
        '2': 'Both zones are most useful in a sideways market',
      },
      tradingTips: { '1': 'Many act not when the line enters a zone, but only when it leaves it' },
    },
    'kdj-cross': {
      title: 'KDJ cross',
      subtitle: 'Where the close lies in the latest range',
      brief:
        'First comes the place of the close between the high and low of 9 bars. K is its average, and D the average of K, so it is slower. K rising through D low down is a golden cross, falling through it high up a death cross.',
      keyPoints: {
        '1': 'J magnifies the distance between K and D, so it moves first and is the most restless',
        '2': 'Crosses in the middle are many and say little',
      },
      tradingTips: { '1': 'It is quick, and often wrong; many look at the larger trend first, then at the cross' },
    },
    'cci-bands': {
      title: 'CCI: beyond 100',
      subtitle: 'How far from the average price',
      brief:
        'The CCI takes the distance of the price from its latest average, measured by what is usual. Mostly it stays between -100 and +100; beyond them the price has left its usual range.',
      keyPoints: {
        '1': 'It has no upper or lower limit and can go beyond 200',
        '2': 'Leaving the range can be the start of a trend as well as its end',
      },
      tradingTips: {
        '1': 'Some follow the move out, others wait for the return and trade against it; decide beforehand which you do',
      },
    },
    'williams-range': {
      title: 'Williams %R',
      subtitle: 'How far below the latest high',
      brief:
        'A close at the top of the latest range gives 0, one at the bottom -100. Above -20, buyers close almost at the high; below -80, sellers almost at the low.',
      keyPoints: {
        '1': 'The numbers are negative: the closer to 0, the higher',
        '2': 'It is not averaged, so it jumps more than the KDJ',
      },
      tradingTips: { '1': 'In a strong rise it can stay above -20 for long; reaching that zone does not mean a fall' },
    },
    'rate-of-change': {
      title: 'Rate of change',
      subtitle: 'How much higher than some bars ago',
      brief:
        'The ROC says by how many percent the price is above or below that of some bars ago. Above zero it is higher than then; while the line climbs on there, the rise gains speed.',
      keyPoints: {
        '1': 'When the line turns down from a height, the rise only slows; the price may still be rising',
        '2': "A large move back then makes today's line jump too",
      },
      tradingTips: { '1': 'What is much for one stock is little for another; compare it with its own past' },
    },
    'volume-ratio': {
      title: 'Volume ratio',
      subtitle: 'How much busier than usual',
      brief:
        "Each bar's volume is compared with the average before it, and 1.0 is as usual. In the middle it jumps to more than three times: many people came who are not there on other days.",
      keyPoints: {
        '1': 'It tells that many came, not which way they went; the price tells that',
        '2': 'After a surge the average is higher too, which makes the next ratios smaller',
      },
      tradingTips: { '1': 'Look first whether there was news, a dividend or an index change that day' },
    },
    'obv-divergence': {
      title: 'OBV divergence',
      subtitle: 'A new high without the volume',
      brief:
        'When a bar closes higher than the one before, its volume is added; when lower, subtracted. At the right the price still makes new highs while the OBV falls: more was traded on the falling days.',
      keyPoints: {
        '1': 'Only its direction counts; the number itself means nothing',
        '2': 'A divergence can last long while the price keeps rising',
      },
      tradingTips: {
        '1': 'Many take it as a reminder: they add nothing more, and wait until the price itself weakens',
      },
    },
    'vwap-band': {
      title: 'VWAP and its band',
      subtitle: 'What people paid on average',
      brief:
        'The VWAP is the average price weighted by volume: prices at which more was traded count for more. Above it buyers are ahead on average; the farther away, the more of them want to take their gain.',
      keyPoints: {
        '1': 'Outside the band, the price is farther from the average than usual',
        '2': 'Large funds use it to judge whether they bought well',
      },
      tradingTips: { '1': 'It usually starts anew each day, so it says little just after the open' },
    },
    'heavy-rise': {
      title: 'Heavy rise, light pullback',
      subtitle: 'Many buy the rise, few sell the dip',
      brief:
        'Four bars rise, each on more volume than the one before. Then three fall on a fraction of it: those who bought are staying, and only a few are selling.',
      keyPoints: {
        '1': 'High or low is meant against its own last bars, not another stock',
        '2': 'If the dip itself becomes heavy, the story has changed',
      },
      tradingTips: {
        '1': "Many wait until the price rises above the last bar's high again, and admit the mistake below the start of the rise",
      },
    },
    'heavy-fall': {
      title: 'Heavy fall, light rebound',
      subtitle: 'Few come back for the rebound',
      brief:
        'Four bars fall on heavy volume: many were in a hurry to leave. The three that rise have little of it. Sellers are resting, but hardly anybody is buying.',
      keyPoints: {
        '1': 'Before asking how far a rebound goes, see whether anybody follows it',
        '2': 'Once it climbs back on heavy volume, this pattern is over',
      },
      tradingTips: { '1': 'Those who still hold often use it to sell a part; it can also drift sideways for long' },
    },
    'record-volume': {
      title: 'Record volume, least volume',
      subtitle: 'When everybody comes, and when nobody does',
      brief:
        'The highest bar has the most volume: all who wanted to buy came at once, and few were left to follow. The lowest has almost none: most who wanted to sell had done so.',
      keyPoints: {
        '1': 'Early in a rise, each new high may bring record volume, and none of them is the top',
        '2': 'Nobody selling is not yet somebody buying',
      },
      tradingTips: {
        '1': 'After the quietest bar, many wait for the first rising one with volume before they call it a low',
      },
    },
    'volume-divergence': {
      title: 'Higher tops, less volume',
      subtitle: 'New highs that fewer people buy',
      brief:
        'Each of the three tops is higher, and each was reached on less volume. Fewer and fewer want to buy at these prices, and the rise rests on those who remain.',
      keyPoints: {
        '1': 'It shows a weaker push, not a fall tomorrow',
        '2': 'When hardly anybody wants to sell, a price also rises on little volume',
      },
      tradingTips: { '1': 'Most merely stop adding, and see weakness only in a fall below the last low' },
    },
    'volume-build-up': {
      title: 'Volume builds up',
      subtitle: 'The crowd arrives before the move',
      brief:
        'Eight bars stay within a narrow band while each has more volume than the last. Some keep buying, others keep selling, and neither side has won yet.',
      keyPoints: {
        '1': 'The volume says that something comes; only leaving the band says which way',
        '2': 'One slightly quieter bar on the way does no harm',
      },
      tradingTips: {
        '1': 'A common way is to wait for a close outside the band, and to forget it when the price closes inside again',
      },
    },
    'thin-breakout': {
      title: 'Breakout on low volume',
      subtitle: 'Past the old high, with few behind it',
      brief:
        'The price closes above the old high on about half of the volume it had there. Perhaps nobody wants to sell and a small push was enough; perhaps nobody wants to follow and it soon falls back.',
      keyPoints: {
        '1': 'The next few bars tell: does it stay above, or fall back?',
        '2': 'A quiet return to the old high is mostly a good sign',
      },
      tradingTips: { '1': 'Many start small and add once the old high has held; a close below it takes them out' },
    },
    'volume-average': {
      title: 'The average of the volume',
      subtitle: 'How much is much?',
      brief:
        'Each point of the line is the average volume of the last five bars. A column above it was busier than those days; here the price climbs, and the line with it.',
      keyPoints: { '1': 'Five bars react fast, twenty are calmer', '2': 'One huge day lifts the average for days' },
      tradingTips: { '1': "The latest bar isn't complete while trading goes on, so don't compare it yet" },
    },
    'point-of-control': {
      title: 'The busiest price',
      subtitle: 'The POC and the value area',
      brief:
        'Each bar is the volume traded at one price. The longest, at 17, is called the POC. The prices from 15 to 19 hold almost 80% of the volume: here both sides found the price fair.',
      keyPoints: {
        '1': 'Prices often return to where most was traded, and often rest there',
        '2': 'Outside the area little was traded, so the price often moves fast there',
      },
      tradingTips: { '1': 'Choose the stretch of time first: with another, the POC moves too' },
    },
    'turnover-rate': {
      title: 'Turnover rate',
      subtitle: 'How many of the shares changed hands',
      brief:
        "The rate is the day's volume as a share of all tradable shares. Below 3% is quiet. Above 10%, more than one share in ten changed hands that day, and money that comes fast often leaves fast.",
      keyPoints: {
        '1': '10% and 3% are rules of thumb; large companies are always low, so compare each with itself',
        '2': 'New listings and expired lock-ups bring unusually high rates',
      },
      tradingTips: { '1': 'At a high price and a high rate, ask first who is selling' },
    },
    'opening-auction': {
      title: 'The opening auction',
      subtitle: 'The ten minutes before 9:25',
      brief:
        'Before the A-share market opens, all place their orders, and at 9:25 these trade together at one price. The columns show how much would trade at each minute. Until 9:20 orders can be canceled, so a large one may not be meant.',
      keyPoints: {
        '1': 'From 9:20 orders are binding; only these five minutes can be trusted',
        '2': "The price at 9:25 is the day's open",
      },
      tradingTips: { '1': 'A heavy auction shows attention; the first half hour of trading weighs more' },
    },
    'market-structure': {
      title: 'Market structure',
      subtitle: 'How highs and lows follow one another',
      brief:
        'In a rise, each high and each low stands above the one before. Once the price falls below the last low and the next high stays lower too, the structure has turned.',
      keyPoints: {
        '1': 'HH is a higher high, HL a higher low; LH and LL are lower ones',
        '2': 'Each timeframe has a structure of its own',
      },
      tradingTips: { '1': 'Mark swings on one timeframe only; a mix shows whatever one hopes to see' },
    },
    'break-of-structure': {
      title: 'Structure break',
      subtitle: 'A close above the last high',
      brief:
        'During a rise, the price rests below its last high and then closes above it. Those who sold there have given way, and the trend goes on. Charts often call it BOS.',
      keyPoints: {
        '1': 'The close counts; a shadow alone is no break',
        '2': 'In a fall it is a close below the last low',
      },
      tradingTips: {
        '1': 'The price often comes back to the level; a close below it again means that the break failed',
      },
    },
    'change-of-character': {
      title: 'Trend change',
      subtitle: 'The first close below a higher low',
      brief:
        'In the rise, each low stood above the one before. Now the price closes below the last of them for the first time: buyers did not come in time. Charts often call it CHoCH.',
      keyPoints: {
        '1': 'It is a first warning, not a finished turn',
        '2': 'After a fall it is the first close above a lower high',
      },
      tradingTips: { '1': 'In a sideways market it comes again and again, and says little' },
    },
    'order-block': {
      title: 'Order block',
      subtitle: 'The last bar against a strong move',
      brief:
        'Before a hard fall there is often one last rising bar. The idea is that large sellers sold into it, and may still have orders at these prices when the market comes back.',
      keyPoints: {
        '1': 'The bar after it must be much longer than usual',
        '2': 'Before a strong rise it is the last falling bar',
      },
      tradingTips: {
        '1': 'A chart does not show who traded; once the price closes beyond the block, the idea has failed',
      },
    },
    mitigation: {
      title: 'Return to the block',
      subtitle: 'The price comes back to where the fall began',
      brief:
        'The fall began at the last rising bar. Later the price climbs back into its range and turns down again. One explanation: those who could not sell everything the first time sell the rest here.',
      keyPoints: {
        '1': 'The first return counts most; each further one leaves fewer orders',
        '2': 'After a close above the zone, it no longer counts',
      },
      tradingTips: { '1': 'Many wait until the price has turned inside the zone, and put the stop above it' },
    },
    'fair-value-gap': {
      title: 'Fair value gap',
      subtitle: 'The space that three bars leave',
      brief:
        'The middle bar moves so fast that the first and the third never meet. The prices between them were crossed in one go, and the market often comes back there later.',
      keyPoints: {
        '1': "In a rise it lies between the first bar's high and the third bar's low; in a fall the other way round",
        '2': 'Unlike an ordinary gap, the middle bar traded at all these prices',
      },
      tradingTips: { '1': 'Some are never filled, and nothing tells when the others will be' },
    },
    'liquidity-pool': {
      title: 'Equal highs and lows',
      subtitle: 'Where stops gather',
      brief:
        'Several lows end at nearly the same price. Many who bought there put their stops a little below, so one more step down sets off many sell orders at once.',
      keyPoints: {
        '1': 'The more often a level has held, the more stops usually lie behind it',
        '2': 'Above equal highs lie the stops of those who are short',
      },
      tradingTips: {
        '1': 'A stop right behind such a level is hit together with all others; many leave some distance',
      },
    },
    'liquidity-sweep': {
      title: 'Liquidity sweep',
      subtitle: 'Above the highs, and back at once',
      brief:
        'The price jumps over two equal highs and sets off the stops above them, but nobody goes on buying. The next bar at the latest closes below the highs again, and the fall goes on.',
      keyPoints: {
        '1': 'What matters is the close back below the highs',
        '2': 'It exists below equal lows too, the other way round',
      },
      tradingTips: { '1': 'Until that close it looks just like a breakout' },
    },
    'retracement-zone': {
      title: 'Deep pullback',
      subtitle: 'Back to between 0.618 and 0.786',
      brief:
        'The price rises, then gives back more than half. Many wait between 0.618 and 0.786 for a new rise: the start is near, so being wrong costs little, and the old high is far.',
      keyPoints: { '1': '0 is the top of the rise, 1 its start', '2': 'Below 1 the whole rise is lost' },
      tradingTips: { '1': 'The ratios are a habit, not a law; a pullback may end anywhere' },
    },
    'premium-discount': {
      title: 'Premium and discount',
      subtitle: 'In the upper or the lower half of the range',
      brief:
        'Take the highest and the lowest price of a stretch, and halve the distance. Above the middle the price is high for this range, below it low.',
      keyPoints: { '1': 'Another stretch has another middle', '2': 'The search on the chart takes the last 20 bars' },
      tradingTips: { '1': 'In a strong rise the price may stay in the upper half for weeks' },
    },
    'chanlun-fractals': {
      title: 'Local highs and lows',
      subtitle: 'Three bars make a turn',
      brief:
        'Of the three bars at the left, the middle one has the highest high and the highest low: a local high. At the right it is the other way round. All of ChanLun starts from these two small turns.',
      keyPoints: {
        '1': 'When one bar holds another inside, both count as one',
        '2': 'There are many of them, and most turn nothing larger',
      },
      tradingTips: { '1': 'It stands only when the third bar is complete' },
    },
    'chanlun-strokes': {
      title: 'Strokes',
      subtitle: 'Straight lines from turn to turn',
      brief:
        'From a low to the next high runs an upward stroke, and from there to the next low a downward one. Small wobbles are left out, and the bones of the move remain.',
      keyPoints: {
        '1': 'A high and a low too close together make no stroke',
        '2': 'The last stroke is unfinished, and its end moves with the price',
      },
      tradingTips: { '1': 'Be clear about the timeframe whose strokes you read' },
    },
    'chanlun-rise': {
      title: 'The structure of a rise',
      subtitle: 'Every stroke stands higher',
      brief:
        'Each fall stops above the last low, and each rise passes the last high. Buyers pay more every time, and so the structure points up.',
      keyPoints: { '1': 'Below the last low, this structure has ended', '2': 'A fall looks the same, upside down' },
      tradingTips: { '1': 'The last low is where many admit a mistake' },
    },
    'chanlun-pivot-zone': {
      title: 'The pivot zone',
      subtitle: 'Where neither side gets away',
      brief:
        'The strokes in the middle cross the same prices again and again, and the part they share is the pivot zone. Its top, ZG, is the lowest of their highs; its bottom, ZD, the highest of their lows.',
      keyPoints: {
        '1': 'It takes at least three strokes that overlap',
        '2': 'The longer it lasts, the more leaving it tends to mean',
      },
      tradingTips: { '1': 'Chasing moves inside the zone often loses on both sides' },
    },
    'chanlun-turns': {
      title: 'Turning points',
      subtitle: 'Where a move runs out of force',
      brief:
        'After the low, the first pullback holds above it: an upward turn. The price goes on to new highs, yet each rise is shorter than the one before, and at the highest point it turns down.',
      keyPoints: {
        '1': 'The chart knows three types; press a mark for its explanation',
        '2': 'A turn is confirmed later; nobody knows it at the first moment',
      },
      tradingTips: { '1': 'When the price passes that high or low again, the reading was wrong' },
    },
    'chanlun-levels': {
      title: 'Levels',
      subtitle: 'Small moves inside large ones',
      brief:
        'The heavy line shows strokes of the larger level, the dashed one a part of them on a smaller timeframe. Where the large one turns, the small one turns too, and shows it earlier.',
      keyPoints: {
        '1': 'The large level gives the direction, the small one the moment',
        '2': 'Most turns of the small level never reach the large one',
      },
      tradingTips: { '1': 'Two levels at a time are enough; more contradict one another' },
    },
    'strategy-script': {
      title: 'An idea as a script',
      subtitle: 'Three lines of Pine, one rule',
      brief:
        'Two lines work out the average price of 5 and of 20 bars. The third asks whether the fast average has just crossed above the slow one. Every bar of the chart gets an answer.',
      keyPoints: {
        '1': 'What follows // is for people; the program skips it',
        '2': 'With closing prices, the answer stands when the bar is complete',
      },
      tradingTips: { '1': 'Say the rule in one sentence before you write it' },
    },
    'strategy-signal': {
      title: 'The signal on the chart',
      subtitle: 'The bar at which the rule says yes',
      brief:
        'The price recovers from its low. The average of 5 bars turns up first, and at the ring it crosses that of 20 bars. Here the script gives its signal, a few bars after the lowest point.',
      keyPoints: {
        '1': 'Averages look back, so the signal is always a little late',
        '2': 'In a sideways market the lines cross again and again, mostly for nothing',
      },
      tradingTips: { '1': 'One success proves nothing; a backtest looks at hundreds' },
    },
    'strategy-rules': {
      title: 'A complete rule',
      subtitle: 'How to get in, out, and what if wrong',
      brief:
        'Many ideas only say when to buy. The three lines on the card add the rest: when to sell, and where to give up when the idea was wrong.',
      keyPoints: { '1': 'Write numbers, not "roughly"', '2': 'How much to buy belongs to the rule too' },
      tradingTips: { '1': '5% is an example: a lively stock touches such a close stop often' },
    },
    'strategy-results': {
      title: 'Reading a backtest',
      subtitle: 'Sharpe ratio, drawdown, win rate',
      brief:
        'The Sharpe ratio sets the return against its ups and downs: the calmer the way, the larger it is. The max drawdown is the deepest fall from a peak. A strategy can gain with fewer than half of its trades right, if it gains more when right.',
      keyPoints: { '1': 'With few trades, none of these figures can be trusted', '2': 'Include fees and slippage' },
      tradingTips: { '1': 'Real drawdowns are often deeper than tested ones' },
    },
    'strategy-luck': {
      title: 'Luck or a sound rule',
      subtitle: 'Move the setting by one',
      brief:
        "An average of 20 bars gained 62%, those of 19 and 21 next to nothing. The market can't tell the three apart, so the 62% probably come from a few bad days that it missed by chance.",
      keyPoints: {
        '1': 'The more settings you try, the more look good by chance',
        '2': 'Use the data you kept back only once',
      },
      tradingTips: { '1': 'Many prefer a range of settings that all do fairly well to the single highest peak' },
    },
    'normal-distribution': {
      title: 'The normal distribution',
      subtitle: 'Most of it lies in the middle',
      brief:
        'Sort the changes of many days, and most crowd around the average, with fewer and fewer to both sides. One standard deviation (σ) is the usual distance from it: about two days in three lie within one σ.',
      explanation: { '1': 'The percentages say how much lies within one, two and three σ.' },
      keyPoints: {
        '1': 'Beyond two σ lies about one day in twenty',
        '2': 'Real markets go to extremes more often than this curve says',
      },
      tradingTips: { '1': 'Use it to judge whether a day is unusual, not as a promise' },
    },
    'sigma-band': {
      title: 'Bands of deviation',
      subtitle: 'How far from its average is far',
      brief:
        'In the middle runs the moving average, and two deviations above and below it the bands. They widen when the market gets lively and narrow when it calms. So the same rise of 3% may reach the edge on one day and fall far short on another.',
      keyPoints: {
        '1': 'Reaching the upper edge means farther than usual, not due to fall',
        '2': 'A strong trend can run along one edge for long',
      },
      tradingTips: { '1': 'Narrow bands often come before a large move, and do not tell its direction' },
    },
    'z-score': {
      title: 'The Z-score',
      subtitle: 'One ruler for every distance',
      brief:
        'Above is the price, below its distance from the average, counted in deviations. 0 is right on the average, +2 far above the usual. So a stock at 1 can be compared with one at 1,000.',
      keyPoints: {
        '1': 'Positive is above the average, negative below',
        '2': 'The average moves too: other days, other scores',
      },
      tradingTips: { '1': 'Often used on the gap between two stocks that move together' },
    },
    'mean-reversion': {
      title: 'Back to the average',
      subtitle: 'What strays far often turns back',
      brief:
        'The price swings around an average. Far above it, more people want to sell; far below, more want to buy. The swings are clearest while the market goes sideways.',
      keyPoints: {
        '1': 'Common in a sideways market, and often wrong in a trend',
        '2': 'The average can move: when the company changes, the old one means nothing',
      },
      tradingTips: { '1': 'A wide gap can get wider, so those who trade it set their stop first' },
    },
    'distribution-shapes': {
      title: 'Shapes of distributions',
      subtitle: 'Why extreme days come more often than expected',
      brief:
        'The symmetrical dashed curve is that of the textbook. Real changes, the solid line, have a higher middle and thicker ends: more calm days and more crashes and surges, with fewer days in between.',
      explanation: {
        '1': 'Skew is something else: one side of the curve is longer, and large moves to that side are more common.',
      },
      keyPoints: { '1': 'A day that the bell calls once in a century comes every few years' },
      tradingTips: { '1': 'Traders who last size their positions for the worst days, not for the usual ones' },
    },
    'start-1': {
      title: 'Opening Kestrune for the first time',
      subtitle: 'What is where',
      brief:
        'The chart is in the middle, and everything else serves it. The toolbar above changes instrument, timeframe and indicators; the drawing tools are at the left; the panel at the right holds watchlist, market and alerts.',
      explanation: {
        '1': 'On a phone, the same parts are in the tabs at the bottom, and the rest under "More" on the chart.',
      },
      keyPoints: {
        '1': 'Close the panel, and the chart takes its room',
        '2': 'Next time, everything is where you left it',
      },
    },
    'start-2': {
      title: 'Moving around a chart',
      subtitle: 'Drag, zoom, read',
      brief:
        'Drag the chart to the right to go back in time. The mouse wheel or two fingers zoom. Wherever the crosshair stands, the edges show the price and the time of that place.',
      keyPoints: {
        '1': 'On a phone, hold a finger on the chart for the crosshair',
        '2': 'Go back far enough, and earlier bars load by themselves',
      },
    },
    'start-3': {
      title: 'Your watchlist',
      subtitle: 'What you follow, in one place',
      brief: 'Each row shows one instrument with its last price and change. Press a row, and the chart shows it.',
      keyPoints: {
        '1': 'The plus above the list adds by name or code',
        '2': 'Put them into groups, in the order you like',
      },
    },
    'start-4': {
      title: 'Drawing a trend line',
      subtitle: 'One line, two points',
      brief:
        'Take the trend line tool, press one low and then a later, higher one. The line stays with this instrument, so you find it again next time.',
      keyPoints: { '1': 'Drag either end to change it later', '2': 'A mistake is gone with Undo' },
    },
    'start-5': {
      title: 'Tell me when the price is there',
      subtitle: 'An alert watches for you',
      brief:
        "Name a price, such as the dashed line here. When the market reaches it you get a notification, so you needn't sit and wait.",
      keyPoints: {
        '1': 'What has been triggered stays in the list of alerts',
        '2': 'It says that the price is there, not what to do',
      },
    },
    'start-6': {
      title: 'Replaying the past',
      subtitle: 'See it again without knowing the end',
      brief:
        'Choose a bar in the past, and all that follows is hidden. Then go on bar by bar: first say what you expect, then look.',
      keyPoints: {
        '1': 'Indicators use only the visible bars, so they give nothing away',
        '2': 'The intraday view has no replay; choose candles first',
      },
    },
  },
  ui: { firstVisit: 'New to Kestrune?', subtitle: 'Kestrune · Workbench guide' },
}
