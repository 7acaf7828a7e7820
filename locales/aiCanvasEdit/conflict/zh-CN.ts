/**
 * Simplified Chinese canvas conflict text; 那边 is the other version, 这里 this one.
 */
export default {
  title: '画布在别处改过了',
  name: '名称不同：{name}',
  changed: '内容不同：{name}',
  added: '只在那边有：{name}',
  removed: '只在这里有：{name}',
  useTheirs: '用那边的版本',
  useMine: '保留这里的版本',
}
