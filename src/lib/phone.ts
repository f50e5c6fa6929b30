// In these countries a national mobile number may begin with the dial code's own digits,
// so only a number longer than ten digits can already carry the code.
const NATIONAL_MAY_BEGIN_WITH_CODE = new Set(['91', '39'])

/** A usable contact number as "+" and 7 to 15 digits, else ''. `dial` is a dial code such as "+234", or "custom". */
export function contactPhone(value: unknown, dial?: string): string {
  const typed = String(value ?? '').trim()
  if (!/^[\d+()\-\s]{7,30}$/.test(typed) || typed.lastIndexOf('+') > 0) return ''
  const digits = international(typed.startsWith('+'), typed.replace(/\D/g, ''), dial)
  return /^[1-9]\d{6,14}$/.test(digits) ? `+${digits}` : ''
}

function international(marked: boolean, digits: string, dial?: string): string {
  if (marked) return digits
  if (digits.startsWith('00')) return digits.slice(2)
  if (dial === 'custom') return ''
  if (!dial) return /^0\d{10}$/.test(digits) ? `234${digits.slice(1)}` : digits

  const code = dial.replace(/\D/g, '')
  const carriesCode =
    digits.startsWith(code) && (!NATIONAL_MAY_BEGIN_WITH_CODE.has(code) || digits.length > 10)
  if (carriesCode) return digits
  return code + (code === '39' ? digits : digits.replace(/^0/, ''))
}
