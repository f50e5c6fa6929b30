// Signs of calls and classes, drawn for 24 × 24 like those of the site's sheet.

export const HANG_UP =
  'M3.6 13.9v-1.5c0-2.6 3.7-4.4 8.4-4.4s8.4 1.8 8.4 4.4v1.5a1.4 1.4 0 0 1-1.7 1.4l-2.6-.6a1.4 1.4 0 0 1-1.1-1.4v-1.6a12 12 0 0 0-6 0v1.6a1.4 1.4 0 0 1-1.1 1.4l-2.6.6a1.4 1.4 0 0 1-1.7-1.4Z'
export const MIC_OFF =
  'M4.5 4l15 16M9.2 9v2.3a2.8 2.8 0 0 0 4.4 2.3M14.8 10.5V6.3a2.8 2.8 0 0 0-5.4-1M6 11a6 6 0 0 0 9.3 5M17.5 13.4A6 6 0 0 0 18 11M12 17v3.5M9 20.5h6'
export const CAMERA_OFF =
  'M4 4l16 16M15 15v1a1.5 1.5 0 0 1-1.5 1.5H5A1.5 1.5 0 0 1 3.5 16V8A1.5 1.5 0 0 1 5 6.5M10 6.5h3.5A1.5 1.5 0 0 1 15 8v2.8l5.5-3v8.4'
export const FLIP =
  'M4.5 12a7.5 7.5 0 0 1 13-5.1L19.5 9M19.5 4.5V9H15M19.5 12a7.5 7.5 0 0 1-13 5.1L4.5 15M4.5 19.5V15H9'
export const SPEAKER = 'M4 9.5h3.5L12 5.5v13l-4.5-4H4ZM15.5 9a4.2 4.2 0 0 1 0 6M18 6.5a7.8 7.8 0 0 1 0 11'
export const SOUND_OFF = 'M4 9.5h3.5L12 5.5v13l-4.5-4H4ZM16 9.5l5 5M21 9.5l-5 5'
export const SCREEN =
  'M4.5 4.5h15A1.5 1.5 0 0 1 21 6v9a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 15V6a1.5 1.5 0 0 1 1.5-1.5ZM9 20.5h6M12 13.5V8M9.3 10.5 12 7.8l2.7 2.7'
export const PICTURE =
  'M5 5h14a1.5 1.5 0 0 1 1.5 1.5v11A1.5 1.5 0 0 1 19 19H5a1.5 1.5 0 0 1-1.5-1.5v-11A1.5 1.5 0 0 1 5 5ZM3.5 16l4.8-4.5 4 3.7 3-2.5 5.2 4.3M15.5 9h.01'
export const RECORD = 'M20.5 12a8.5 8.5 0 1 1-17 0 8.5 8.5 0 0 1 17 0ZM15 12a3 3 0 1 1-6 0 3 3 0 0 1 6 0Z'
export const STOP = 'M7.5 5.5h9a2 2 0 0 1 2 2v9a2 2 0 0 1-2 2h-9a2 2 0 0 1-2-2v-9a2 2 0 0 1 2-2Z'
export const FULL = 'M9 4H4v5M15 4h5v5M9 20H4v-5M15 20h5v-5'
export const EXIT_FULL = 'M4 9h5V4M20 9h-5V4M4 15h5v5M20 15h-5v5'
export const HAND =
  'M8 12.5V5.7a1.4 1.4 0 0 1 2.8 0V11M10.8 11V4.4a1.4 1.4 0 0 1 2.8 0V11M13.6 11V5.7a1.4 1.4 0 0 1 2.8 0v5.8M16.4 9.5a1.4 1.4 0 0 1 2.8 0V14a6.5 6.5 0 0 1-6.5 6.5c-2.6 0-4.1-1-5.4-3l-2.9-4.3a1.4 1.4 0 0 1 2.3-1.6L8 13.8'
export const PREVIOUS = 'M15 5.5 8.5 12l6.5 6.5'
