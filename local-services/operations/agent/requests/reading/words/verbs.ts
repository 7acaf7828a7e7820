// Verbs by what they do, with the values that they have in the tables of words.

export const TAKING_AWAY = new Set<string | undefined>(['remove', 'clear', 'off', 'cancel', 'hide'])
export const SHOWING = new Set<string | undefined>(['show', 'see', 'want'])
export const ADDING = new Set<string | undefined>(['alert', 'add', 'draw', 'create', 'open', 'on', 'start'])
/** They may stand beside what there is and what is to be: "the RSI to 9". */
export const CHANGING = new Set<string | undefined>(['change', 'set', 'move', 'rename', 'raise', 'lower'])
