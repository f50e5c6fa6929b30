import type { About } from '../../core/features/feature'

export default {
  taps: ['data-tav-pay'],
  offers: { TavroPay: ['open', 'donate', 'sponsor', 'refresh'] },
  load: () => import('./payments'),
  // Only a page to which the payment service has sent somebody back has something to do here.
  watch: () =>
    /[?&](pay|reference|trxref)=./.test(location.search)
      ? import('./return')
      : Promise.resolve({ default: {} }),
  watchFor: 'everybody',
} satisfies About
