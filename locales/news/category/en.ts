/**
 * English names for the news filters: everything, mainland China and global.
 */
export default { all: 'All', cn: 'Mainland', global: 'Global' }
