// Texts, arrays, maps and matrices. `functionTable.ts` explains the rows.
const ARRAY_TYPES = ['float', 'int', 'bool', 'string', 'color', 'line', 'linefill', 'label', 'box']

/**
 * Each type becomes one row in the syntax that `readRow` parses. For float the row reads
 * `array.new_float(size:int=0, initial_value:float?) array<float>`, which is shown as
 * `array.new_float(size?, initial_value?) → array<float>`. Both parameters carry their own type,
 * which wins over the usual type in `PARAMETERS`; that is how `initial_value` can differ from row
 * to row. The `=0` gives `size` a default and makes it optional, while `?` makes `initial_value`
 * optional without a default. A template must stay on one line, because the table is later cut at
 * each line break.
 */
const NEW_ARRAYS = ARRAY_TYPES.map(
  (type) =>
    `array.new_${type}(size:int=0, initial_value:${type}?) array<${type}> | 创建 ${type} 数组。 | Makes an array of ${type} values.`,
)

/**
 * The string is split at line breaks and only empty lines are dropped, so the first and last
 * breaks do no harm, but a line of spaces or a malformed row makes `readRow` throw while the
 * module loads. Parameters are cut at a comma and a space, so a default can't hold that pair. The
 * Chinese text ends at the first " | ". Order matters too: of two rows with one short name the
 * earlier is found, so `array.copy` comes before `map.copy` and `matrix.copy` for "copy", and
 * `math.max` in the series rows comes before `array.max` for "max".
 */
export const COLLECTION_ROWS = `
str.tostring(value, format?) string | 把值转为文本，格式如 "#.##"。 | Turns a value into a text, with a format such as "#.##".
str.tonumber(string:string) float | 把文本转为数字；失败时为 na。 | Reads a number from a text. It is na for any other text.
str.format(template, …) string | 用参数替换 {0}、{1} 等。 | Puts the arguments in the place of {0}, {1} and so on.
str.format_time(time, format?, timezone?) string | 格式化时间，如 "yyyy-MM-dd"。 | Writes a time in a format such as "yyyy-MM-dd".
str.length(source:string) int | 字符数。 | The number of characters.
str.contains(source:string, search) bool | 是否包含。 | Whether the text holds the other.
str.startswith(source:string, search) bool | 是否以其开头。 | Whether the text begins with the other.
str.endswith(source:string, search) bool | 是否以其结尾。 | Whether the text ends with the other.
str.pos(source:string, search) int | 第一次出现的位置。 | Where the other text first stands.
str.substring(source:string, begin, end?) string | 截取一段，不含 end。 | A part of the text, without the character at "end".
str.replace(source:string, target, replacement, occurrence=0) string | 替换一处。 | Replaces one occurrence.
str.replace_all(source:string, target, replacement) string | 替换全部。 | Replaces every occurrence.
str.split(source:string, separator) array<string> | 拆分文本。 | Splits the text.
str.repeat(source:string, count) string | 重复文本。 | Repeats the text.
str.lower(source:string) string | 转为小写。 | The text in lower case.
str.upper(source:string) string | 转为大写。 | The text in upper case.
str.trim(source:string) string | 去掉两端的空白。 | The text without white space at its ends.
str.match(source:string, regex) string | 正则匹配到的文本。可能很慢的正则不会执行，返回 na。 | What the pattern matches. A pattern that could take very long is not run, and gives na.
${NEW_ARRAYS.join('\n')}
array.from(value, …) array | 由各参数组成数组。 | Makes an array of the arguments.
array.copy(id:array) array | 复制数组。 | Copies the array.
array.slice(id:array, index_from, index_to?) array | 复制一段。修改它不会改变原数组。 | Copies a part. Changing it does not change the original.
array.concat(id:array, id2:array) array | 返回连接后的新数组，不改变 id。 | Returns a new array of both, and does not change the first.
array.size(id:array) int | 元素个数。 | The number of elements.
array.get(id:array, index) any | 读取元素。 | Reads an element.
array.set(id:array, index, value) void | 写入元素。 | Writes an element.
array.first(id:array) any | 第一个元素。 | The first element.
array.last(id:array) any | 最后一个元素。 | The last element.
array.push(id:array, value) void | 在末尾添加。 | Adds at the end.
array.pop(id:array) any | 移除并返回最后一个元素。 | Removes the last element and returns it.
array.unshift(id:array, value) void | 在开头添加。 | Adds at the start.
array.shift(id:array) any | 移除并返回第一个元素。 | Removes the first element and returns it.
array.insert(id:array, index, value) void | 插入元素。 | Inserts an element.
array.remove(id:array, index) any | 移除并返回元素。 | Removes an element and returns it.
array.clear(id:array) void | 清空数组。 | Empties the array.
array.fill(id:array, value, index_from?, index_to?) void | 用一个值填充。 | Fills the array with a value.
array.reverse(id:array) void | 反转顺序。 | Reverses the order.
array.sort(id:array, order?) void | 排序。 | Sorts the array.
array.sort_indices(id:array, order?) array<int> | 按排序后的顺序给出索引。 | The indexes in sorted order.
array.includes(id:array, value) bool | 是否包含该值。 | Whether the array holds the value.
array.indexof(id:array, value) int | 第一次出现的索引，没有则为 -1。 | The first index of the value, or -1.
array.lastindexof(id:array, value) int | 最后一次出现的索引，没有则为 -1。 | The last index of the value, or -1.
array.binary_search(id:array, value) int | 在已排序数组中查找。 | Finds a value in a sorted array.
array.binary_search_leftmost(id:array, value) int | 在已排序数组中查找最左的位置。 | Finds the leftmost place of a value in a sorted array.
array.binary_search_rightmost(id:array, value) int | 在已排序数组中查找最右的位置。 | Finds the rightmost place of a value in a sorted array.
array.every(id:array) bool | 是否全部为真。 | Whether every element is true.
array.some(id:array) bool | 是否有元素为真。 | Whether any element is true.
array.join(id:array, separator?) string | 连接成文本，默认用逗号分隔。 | Joins the elements into a text, by default with commas.
array.abs(id:array) array<float> | 各元素的绝对值。 | The absolute values.
array.sum(id:array) float | 总和。 | The sum.
array.avg(id:array) float | 平均值。 | The mean.
array.min(id:array) float | 最小值。 | The smallest element.
array.max(id:array) float | 最大值。 | The largest element.
array.range(id:array) float | 最大值与最小值之差。 | The largest element less the smallest.
array.median(id:array) float | 中位数。 | The median.
array.stdev(id:array) float | 标准差。 | The standard deviation.
array.variance(id:array) float | 方差。 | The variance.
array.covariance(id:array, id2:array) float | 协方差。 | The covariance.
array.standardize(id:array) array<float> | 各元素的标准分。 | The standard score of each element.
array.percentile_nearest_rank(id:array, percentage) float | 百分位数（最近秩）。 | A percentile, by the nearest rank.
array.percentile_linear_interpolation(id:array, percentage) float | 百分位数（线性插值）。 | A percentile, by linear interpolation.
map.new() map | 创建映射。 | Makes a map.
map.copy(id:map) map | 复制映射。 | Copies the map.
map.put(id:map, key, value) void | 写入一个键的值。 | Writes the value of a key.
map.get(id:map, key, fallback:any?) any | 读取一个键的值。 | Reads the value of a key.
map.contains(id:map, key) bool | 是否有该键。 | Whether the map has the key.
map.remove(id:map, key) any | 移除一个键。 | Removes a key.
map.clear(id:map) void | 清空映射。 | Empties the map.
map.size(id:map) int | 键的个数。 | The number of keys.
map.keys(id:map) array | 全部的键。 | All keys.
map.values(id:map) array | 全部的值。 | All values.
map.to_array(id:map) array | 把映射转为数组。 | Turns the map into an array.
matrix.new(rows=0, columns=0, initial_value:float?) matrix | 创建矩阵。矩阵只保存数字。 | Makes a matrix. It holds numbers only.
matrix.copy(id:matrix) matrix | 复制矩阵。 | Copies the matrix.
matrix.submatrix(id:matrix, from_row?, to_row?, from_column?, to_column?) matrix | 复制一部分。 | Copies a part.
matrix.get(id:matrix, row, column) float | 读取元素。 | Reads an element.
matrix.set(id:matrix, row, column, value:float) void | 写入元素。 | Writes an element.
matrix.fill(id:matrix, value:float) void | 用一个值填满整个矩阵。 | Fills the whole matrix with a value.
matrix.rows(id:matrix) int | 行数。 | The number of rows.
matrix.columns(id:matrix) int | 列数。 | The number of columns.
matrix.elements_count(id:matrix) int | 元素个数。 | The number of elements.
matrix.row(id:matrix, row) array<float> | 一行。 | One row.
matrix.col(id:matrix, column) array<float> | 一列。 | One column.
matrix.add_row(id:matrix, row?, values:array?) void | 插入一行。 | Inserts a row.
matrix.add_col(id:matrix, column?, values:array?) void | 插入一列。 | Inserts a column.
matrix.remove_row(id:matrix, row?) array<float> | 移除一行。 | Removes a row.
matrix.remove_col(id:matrix, column?) array<float> | 移除一列。 | Removes a column.
matrix.sum(id:matrix, id2:matrix) matrix | 矩阵加法。 | The sum of two matrices.
matrix.diff(id:matrix, id2:matrix) matrix | 矩阵减法。 | The difference of two matrices.
matrix.mult(id:matrix, id2:matrix) matrix | 矩阵乘法。 | The product of two matrices.
matrix.transpose(id:matrix) matrix | 转置。 | The transpose.
matrix.inv(id:matrix) matrix | 逆矩阵。 | The inverse.
matrix.det(id:matrix) float | 行列式。 | The determinant.
`
