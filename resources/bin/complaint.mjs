const isChinese = /^zh/i.test(process.env.LC_ALL || process.env.LC_MESSAGES || process.env.LANG || '')
export const say = (english, chinese) => (isChinese ? chinese : english)

/** Told to the user without a stack. */
export class Complaint extends Error {}
