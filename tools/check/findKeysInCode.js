const DOTTED_TEXT = /(\bt\(\s*)?'([\w-]+\.[\w-]+)((?:\.[\w-]+)*)'/g

/**
 * The message keys that a source writes out: as the first argument of `t`, or anywhere else, as in a table, when they
 * begin like a group of the catalogue. Keys put together at run time are left to the tests.
 * @param {string} source
 * @param {Set<string>} groups
 */
export function findKeysInCode(source, groups) {
  return [...source.matchAll(DOTTED_TEXT)].flatMap(([, call, head = '', tail = '']) =>
    call || (groups.has(head) && !groups.has(head + tail)) ? [head + tail] : [],
  )
}

/** Every path that leads to keys: `a` and `a.b` for `a.b.c`. */
export function groupsOf(/** @type {string[]} */ keys) {
  return new Set(keys.flatMap((key) => [...key.matchAll(/\./g)].map(({ index }) => key.slice(0, index))))
}
