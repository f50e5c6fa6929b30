/** How many characters each text may have, as the database allows: a test holds both together. */
export const LONGEST: Record<string, number> = {
  business_name: 60,
  other_work: 80,
  address: 160,
  phone: 30,
  description: 400,
  availability: 80,
}
/** The table that keeps them. */
export const KEPT_IN = 'app.artisans'

/** One member's work, as the directory lists it. */
export interface Artisan {
  user_id: string
  business_name: string
  display_name: string
  trade: string
  other_work: string
  address: string
  /** Where older listings say where they work. */
  area: string
  experience_years: number | null
  phone: string
  description: string
  availability: string
  photo_path: string
  blocked: boolean
  enabled: boolean
  /** For admins who review. */
  reports: number | null
}

/** The member's own, with what an admin has said about it. */
export interface OwnWork extends Artisan {
  moderation_note: string
}

const OTHER = 'Other work'

/** The database knows the same; a test holds both together. */
export const KINDS_OF_WORK = [
  ...['Tailor', 'Hairdresser', 'Barber', 'Electrician', 'Plumber', 'Mechanic', 'Motorcycle repairer'],
  ...[
    'Generator repairer',
    'Carpenter',
    'Furniture maker',
    'Upholsterer',
    'Builder / bricklayer',
    'Painter',
    'Tiler',
  ],
  ...['POP / ceiling installer', 'Aluminium / glass worker', 'Phone repairer', 'Welder', 'Solar installer'],
  ...[
    'AC / fridge repairer',
    'Caterer',
    'Baker',
    'Cleaner',
    'Laundry service',
    'Shoe / bag maker',
    'Makeup artist',
  ],
  ...['Event decorator', 'Photographer', 'Videographer', 'Printer', 'Graphic designer', 'Computer repairer'],
  ...['IT support', 'Web developer', 'App developer', 'Software developer', 'Network technician'],
  ...['Cybersecurity services', 'Data analyst', 'Digital marketer', OTHER],
]

export const REPORT_REASONS = ['Wrong details', 'Suspected scam', 'Offensive content', 'Other concern']

/** Older listings call it "Other trade". */
export const isOther = (trade: string) => trade === OTHER || trade === 'Other trade'

export const workOf = ({ trade, other_work }: Artisan) => (isOther(trade) ? other_work || OTHER : trade)

export function experienceOf({ experience_years: years }: Artisan): string {
  if (years === null) return ''
  return years === 0 ? 'Just starting' : years === 1 ? '1 year' : `${years} years`
}

export const standingOf = ({ blocked, enabled, reports }: Artisan) =>
  `${blocked ? 'Hidden by admin' : enabled ? 'Listed' : 'Hidden by owner'} · ${reports ?? 0} reports`

// ---- The member's own listing

export type Typed = Record<
  | 'business_name'
  | 'trade'
  | 'experience_years'
  | 'other_work'
  | 'address'
  | 'phone'
  | 'description'
  | 'availability',
  string
>

export const typedOf = (own: OwnWork | null): Typed => ({
  business_name: own?.business_name ?? '',
  trade: own ? (isOther(own.trade) ? OTHER : own.trade) : '',
  experience_years: String(own?.experience_years ?? ''),
  other_work: own?.other_work ?? '',
  address: own?.address || own?.area || '',
  phone: own?.phone ?? '',
  description: own?.description ?? '',
  availability: own?.availability ?? '',
})

/** What is saved: another name for the work only where the list has none. */
export function toSave({ other_work, ...typed }: Typed, photo_path: string, removesPhoto: boolean) {
  return {
    ...typed,
    ...(isOther(typed.trade) && { other_work }),
    ...(removesPhoto && { remove_photo: 'on' }),
    consent: true,
    photo_path,
  }
}
