/** The constraint on one field. A list's elements have theirs in `items`, a nested record in `properties`. */
export interface FieldLimits {
  /**
   * The fewest elements that a list may have. A comparison needs 2 entities and a path 2 points,
   * since one alone gives nothing to compare or connect. A list without this bound, such as the
   * `rows` of `AnswerTableData`, has no lower limit stated here.
   */
  minItems?: number
  /**
   * The most elements that a list may have. `evidenceChecks.ts` hands these entries to `itemsOf`
   * as they are, so a 15th research result makes the whole list fail, not just the surplus. Some
   * bounds belong together: a turn has at most 6 `answerBlocks`, and the pattern of a block's id
   * allows b1 to b6, so a seventh block would need both changed.
   */
  maxItems?: number
  /** In Unicode code points. */
  maxLength?: number
  /** The text of a regular expression. */
  pattern?: string
  /**
   * The texts that a field may have. It must be `readonly`, because `as const` turns the lists in
   * the table into readonly tuples, which a plain `string[]` wouldn't accept. The table is checked
   * with `satisfies` and not annotated with this type, so its literal texts survive for types
   * derived from them.
   */
  enum?: readonly string[]
  /**
   * The lower bound of a number, not of a length or a count. It can stand without a `maximum`:
   * `rowsTotal` starts at 0 and has no upper bound here, so it may exceed the 500 that `rows` can
   * hold.
   */
  minimum?: number
  /**
   * The upper bound of a number. With `minimum` it gives a range, as for the `digits` of a format,
   * from 0 to 4, or the `rank` of a line, from 0 to 9.
   */
  maximum?: number
  /**
   * Describes elements that are records, field by field. Elements that are plain texts have no
   * place here, so their limit stands beside that of the list: `terms` in `VoiceHints` has
   * `maxItems` 200 and `maxLength` 32, which means up to 200 terms of up to 32 code points.
   */
  items?: { properties: Record<string, FieldLimits> }
  /**
   * Refers back to this type, so records and lists can be nested to any depth. The rank of a line,
   * for example, is reached from `AnswerKlineData` by
   * `overlay.properties.lines.items.properties.rank`. A step through a record needs `properties`,
   * and one through a list needs `items.properties`.
   */
  properties?: Record<string, FieldLimits>
}

/**
 * Needs its own `as const`: the one at the end of the table doesn't reach into a constant that is
 * only referred to there, and the type would widen to `string[]`.
 */
const FORMS_OF_DASH = ['dash', 'dot'] as const
/**
 * Shared by the series, lines, zones, marks, labels and paths of `AnswerKlineData`, so a tone
 * added or removed here changes all six. The `tone` of `AnswerFormat` is a separate list with
 * other values.
 */
const TONES = ['mine', 'plan', 'stop', 'target', 'muted', 'accent', 'up', 'down'] as const

/** The bounds of the agent's records, by record and field. Page and service read them here, and nowhere repeat them. */
export const AGENT_SCHEMA_LIMITS = {
  TurnRequest: {
    pineFix: {
      properties: { errors: { maxItems: 5, items: { properties: { message: { maxLength: 200 } } } } },
    },
    mentions: { maxItems: 8 },
  },
  Turn: {
    datasetEvidence: { maxItems: 12 },
    webEvidence: { maxItems: 3 },
    researchResults: { maxItems: 14 },
    targetClarifications: { maxItems: 6 },
    followUps: { maxItems: 3 },
    analysisEvidence: { maxItems: 64 },
    answerBlocks: { maxItems: 6 },
  },
  DatasetEvidence: { columns: { maxItems: 20 }, rows: { maxItems: 30 } },
  WebEvidence: { items: { maxItems: 5 } },
  PineRunResult: { adjustment: { maxLength: 16 } },
  VoiceHints: {
    instruments: { maxItems: 120 },
    terms: { maxItems: 200, maxLength: 32 },
  },
  VoiceInstrument: { name: { maxLength: 32 }, code: { maxLength: 24 }, instrumentId: { maxLength: 191 } },
  Mention: { name: { maxLength: 40 } },

  AnswerBlock: {
    id: { pattern: '^b[1-6]$' },
    blockType: {
      enum: [
        'quote_card',
        'metric_grid',
        'table',
        'comparison',
        'chart',
        'heatmap',
        'breadth',
        'timeline',
        'backtest_result',
        'kline_overlay',
      ],
    },
    title: { maxLength: 40 },
    note: { maxLength: 160 },
    sources: { minItems: 1, maxItems: 6 },
    serverNotes: { maxItems: 4 },
    fallbackText: { maxLength: 6000 },
  },
  AnswerBlockSource: {
    evidenceId: { maxLength: 96 },
    label: { maxLength: 60 },
    source: { maxLength: 40 },
    asOf: { maxLength: 32 },
  },
  AnswerBlockNote: {
    code: {
      enum: [
        'rows_truncated',
        'points_downsampled',
        'cells_unverified',
        'quality_partial',
        'stale_source',
        'derived_values',
        'not_level2',
        'northbound_may_stop',
      ],
    },
  },
  AnswerSurface: { components: { minItems: 1, maxItems: 8 } },
  AnswerDataPath: { path: { pattern: '^(/[A-Za-z0-9_]+)+$' } },
  AnswerAccessibility: { label: { maxLength: 80 } },
  AnswerColumn: { id: { pattern: '^[a-z][a-z0-9_]{0,31}$' }, children: { minItems: 1, maxItems: 4 } },
  AnswerDataTable: { rowAction: { enum: ['none', 'open_instrument'] } },
  AnswerSeriesChart: { kind: { enum: ['line', 'area', 'bar', 'diverging_bar', 'equity'] } },
  AnswerTimeline: { layout: { enum: ['list', 'calendar'] } },
  AnswerNotice: { code: { enum: ['backtest_disclaimer', 'not_level2', 'northbound_may_stop', 'third_party_text'] } },
  AnswerFormat: {
    style: { enum: ['price', 'percent', 'amount', 'volume', 'count', 'ratio', 'plain'] },
    scale: { enum: ['raw', 'wan', 'yi'] },
    digits: { minimum: 0, maximum: 4 },
    tone: { enum: ['none', 'sign'] },
  },
  AnswerBoundNumber: { evidenceId: { maxLength: 96 }, field: { maxLength: 40 } },
  AnswerQuoteData: {
    name: { maxLength: 60 },
    session: { enum: ['pre_open', 'trading', 'midday_break', 'closed', 'non_trading_day', 'unknown'] },
  },
  AnswerMetricGridData: {
    metrics: { minItems: 1, maxItems: 12, items: { properties: { label: { maxLength: 24 } } } },
  },
  AnswerTableData: {
    columns: {
      minItems: 1,
      maxItems: 12,
      items: {
        properties: {
          key: { maxLength: 40 },
          label: { maxLength: 24 },
          kind: { enum: ['text', 'number', 'date', 'instrument'] },
        },
      },
    },
    rows: { maxItems: 500 },
    instruments: { maxItems: 500 },
    rowsTotal: { minimum: 0 },
  },
  AnswerComparisonData: {
    entities: { minItems: 2, maxItems: 6, items: { properties: { name: { maxLength: 60 } } } },
    metrics: { minItems: 1, maxItems: 12, items: { properties: { label: { maxLength: 24 } } } },
  },
  AnswerChartData: {
    x: { properties: { kind: { enum: ['date', 'time', 'category'] }, values: { maxItems: 500 } } },
    series: {
      minItems: 1,
      maxItems: 4,
      items: { properties: { name: { maxLength: 24 }, role: { enum: ['value', 'benchmark', 'drawdown'] } } },
    },
    refLines: { maxItems: 4, items: { properties: { label: { maxLength: 24 } } } },
  },
  AnswerHeatmapData: {
    cells: { maxItems: 60, items: { properties: { label: { maxLength: 40 } } } },
  },
  AnswerBreadthData: {
    scope: { enum: ['a_share_all', 'sh', 'sz', 'bj', 'board'] },
    asOf: { maxLength: 32 },
  },
  AnswerTimelineData: {
    events: {
      maxItems: 30,
      items: {
        properties: {
          date: { pattern: String.raw`^\d{4}-\d{2}-\d{2}$` },
          kind: {
            enum: [
              'news',
              'announcement',
              'earnings',
              'macro',
              'unlock',
              'dividend',
              'dragon_tiger',
              'signal',
              'other',
            ],
          },
          title: { maxLength: 80 },
          source: { maxLength: 40 },
          url: { maxLength: 500 },
        },
      },
    },
  },
  AnswerKlineData: {
    name: { maxLength: 60 },
    period: { enum: ['1d', '1w', '1mo', '60m', '15m'] },
    adjust: { enum: ['qfq', 'none'] },
    evidenceId: { maxLength: 96 },
    bars: { minItems: 1, maxItems: 500 },
    series: {
      maxItems: 32,
      items: {
        properties: {
          name: { maxLength: 24 },
          evidenceId: { maxLength: 96 },
          sourceColumn: { maxLength: 40 },
          tone: { enum: TONES },
        },
      },
    },
    overlay: {
      properties: {
        lines: {
          maxItems: 200,
          items: {
            properties: {
              label: { maxLength: 24 },
              tone: { enum: TONES },
              dash: { enum: FORMS_OF_DASH },
              rank: { minimum: 0, maximum: 9 },
            },
          },
        },
        zones: { maxItems: 100, items: { properties: { tone: { enum: TONES } } } },
        marks: {
          maxItems: 500,
          items: {
            properties: {
              side: { enum: ['above', 'below'] },
              tone: { enum: TONES },
              label: { maxLength: 12 },
            },
          },
        },
        labels: { maxItems: 200, items: { properties: { text: { maxLength: 24 }, tone: { enum: TONES } } } },
        paths: {
          maxItems: 100,
          items: { properties: { tone: { enum: TONES }, points: { minItems: 2, maxItems: 40 } } },
        },
      },
    },
  },
} as const satisfies Record<string, Record<string, FieldLimits>>
