// biome-ignore-all lint/suspicious/noExplicitAny: replaced by `npm run types`
export type Database = any
