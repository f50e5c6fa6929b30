export interface Word {
  word: string
  /** The same with one to three of its vowels left out. */
  gaps: string
  meaning: string
}

export const WORDS: Word[] = [
  ['library', 'l_br_ry', 'A place where books are kept and lent.'],
  ['teacher', 't_ach_r', 'A person who helps others to learn.'],
  ['science', 'sc_enc_', 'The study of the world by watching and testing.'],
  ['history', 'h_st_ry', 'The story of what happened before our time.'],
  ['question', 'q_est_on', 'Something you ask because you want to know.'],
  ['practice', 'pr_ct_ce', 'Doing something again and again to get better at it.'],
  ['homework', 'h_mew_rk', 'What a pupil does for school after school.'],
  ['dictionary', 'd_ct_onary', 'A book that explains words from A to Z.'],
  ['neighbour', 'n_ighb_ur', 'A person who lives next door or close by.'],
  ['respect', 'r_sp_ct', 'Treating other people as important.'],
  ['honesty', 'h_n_sty', 'Telling the truth and keeping nothing that is not yours.'],
  ['kindness', 'k_ndn_ss', 'Being gentle and ready to help.'],
  ['patience', 'p_t_ence', 'Waiting calmly without getting angry.'],
  ['courage', 'c_ur_ge', 'Doing what is right although you are afraid.'],
  ['discipline', 'd_sc_pline', 'Keeping to your plan also when it is hard.'],
  ['community', 'c_mm_nity', 'People who live together and share things.'],
  ['knowledge', 'kn_wl_dge', 'What you have learned and understood.'],
  ['student', 'st_dent', 'A person who learns at a school or university.'],
  ['education', '_d_c_tion', 'Teaching and learning, in school and beyond.'],
  ['environment', '_nv_r_nment', 'The air, water, land and living things around us.'],
].map(([word, gaps, meaning]) => ({ word, gaps, meaning }) as Word)
