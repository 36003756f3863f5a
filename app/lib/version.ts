/** Versions such as "2.5.0", and rules for them. */
export const VersionUtil = {
  /** 1, -1 or 0. Only the parts that both have count: 2.5 equals 2.5.1. */
  compare(a: string, b: string): number {
    const others = b.split('.').map(part => parseInt(part))
    const differences = a.split('.').map((part, place) => parseInt(part) - others[place])
    return Math.sign(differences.find(Boolean) ?? 0)
  },
  gt: (a: string, b: string) => VersionUtil.compare(a, b) > 0,
  ge: (a: string, b: string) => VersionUtil.compare(a, b) >= 0,
  lt: (a: string, b: string) => VersionUtil.compare(a, b) < 0,
  le: (a: string, b: string) => VersionUtil.compare(a, b) <= 0,
  eq: (a: string, b: string) => VersionUtil.compare(a, b) === 0,

  /** A rule is "*", or a version that may stand behind one of ">=", ">", "<=" and "<". */
  match(version: string, rule: string): boolean {
    if (rule === '*') return true
    const [, sign, wanted] = /^(>=|>|<=|<)?(.*)$/s.exec(rule)!
    const test = { '>=': VersionUtil.ge, '>': VersionUtil.gt, '<=': VersionUtil.le, '<': VersionUtil.lt }[sign]
    return (test ?? VersionUtil.eq)(version, wanted)
  },
}
