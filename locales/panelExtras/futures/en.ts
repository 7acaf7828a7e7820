/**
 * Column headings and empty states for futures tables of member positions and warehouse stocks.
 */
export default {
  emptyHolding: 'No positions on record',
  emptyWsr: 'No warehouse stocks',
  colBroker: 'Member',
  colLong: 'Long',
  colShort: 'Short',
  colChange: 'Change',
  colWarehouse: 'Warehouse',
  colWsrVolume: 'Stock',
  colUnit: 'Unit',
}
