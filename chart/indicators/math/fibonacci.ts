export const FIB_LEVEL_RATIOS = [0, 0.236, 0.382, 0.5, 0.618, 0.786, 1] as const

/** The series name of each ratio. */
export const FIB_LEVEL_KEYS = ['fib0', 'fib236', 'fib382', 'fib500', 'fib618', 'fib786', 'fib1000'] as const
