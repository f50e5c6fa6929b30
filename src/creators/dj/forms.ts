import { keptForm } from '../../core/forms/kept-form'

// What was begun outlives a closed booth and a reload.

export const request = keptForm('dj request', () => ({
  djName: '',
  phone: '',
  email: '',
  title: '',
  description: '',
  rights: false,
}))
export const message = keptForm('dj message', () => ({ body: '' }))
