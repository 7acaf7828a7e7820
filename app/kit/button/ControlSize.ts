/** One set of heights for buttons, fields and segments, so that they line up in a row. */
export type ControlSize = 'xs' | 'sm' | 'md' | 'lg'
