// Signs that only calls need, drawn for 24 × 24 like those of the site's sheet.

export const HANG_UP =
  'M3.6 13.9v-1.5c0-2.6 3.7-4.4 8.4-4.4s8.4 1.8 8.4 4.4v1.5a1.4 1.4 0 0 1-1.7 1.4l-2.6-.6a1.4 1.4 0 0 1-1.1-1.4v-1.6a12 12 0 0 0-6 0v1.6a1.4 1.4 0 0 1-1.1 1.4l-2.6.6a1.4 1.4 0 0 1-1.7-1.4Z'
export const MIC_OFF =
  'M4.5 4l15 16M9.2 9v2.3a2.8 2.8 0 0 0 4.4 2.3M14.8 10.5V6.3a2.8 2.8 0 0 0-5.4-1M6 11a6 6 0 0 0 9.3 5M17.5 13.4A6 6 0 0 0 18 11M12 17v3.5M9 20.5h6'
export const CAMERA_OFF =
  'M4 4l16 16M15 15v1a1.5 1.5 0 0 1-1.5 1.5H5A1.5 1.5 0 0 1 3.5 16V8A1.5 1.5 0 0 1 5 6.5M10 6.5h3.5A1.5 1.5 0 0 1 15 8v2.8l5.5-3v8.4'
export const FLIP =
  'M4.5 12a7.5 7.5 0 0 1 13-5.1L19.5 9M19.5 4.5V9H15M19.5 12a7.5 7.5 0 0 1-13 5.1L4.5 15M4.5 19.5V15H9'
export const SPEAKER = 'M4 9.5h3.5L12 5.5v13l-4.5-4H4ZM15.5 9a4.2 4.2 0 0 1 0 6M18 6.5a7.8 7.8 0 0 1 0 11'
