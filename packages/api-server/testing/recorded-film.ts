import { gunzipSync } from 'node:zlib'

/** 4.5 seconds as Chromium's recorder writes them: in pieces, with no length in the head. */
export const recordedFilm: Buffer = gunzipSync(
  Buffer.from(
    [
      'H4sIAARKL2sC/81UQWsTQRR+s4sIQmzFCA2mNYcWRBRSKdIeahcDEmvBCLUeRHC7k21Cd7LL7mSNihAreBBByFkQT95KPekx',
      'B3+E4KW3epKgoCJKfLszS6ebtIgnlyzf+9775r03M28DAJM2v+fVA5cBaBAhvhfwPR96xTnmzUyj/y1z3RAAWiysUQLi2Vn+',
      '+XAX9U/Ce2wTUJBo4mcPGeQGHPho+BvhvrmOdo2vx/X1wfpqVuwBDq45tAcjMchLRusmGmcZ3W+/zWJS68b72DhXo46f5Avr',
      'tKrmX0Huls0GdaqRhlxk9YaNRjZkNZpqZ4qK2Dj1q7bSbqbpO4VE+zvgqw7iaMADS1mMnAcKz2L8fmrvqLFchb9BDVUKvYpu',
      'XuEkdVQGlBHLieLISqVUKLnY9drwGxzr96Oqnhl4SsbsKvd5SpkNPaskyj0iGWEct1zHb1hOC1dlgLTRdZqF1RZigfsxDm8U',
      '4AeObXSCo8yuqRvcxnGKT59Hfg3iUyViNfooTyXa4n6zQUA/FLUTpdBid/5u1Ate1FXEkwATrxFH0OwJHvuRj1+XfFHyB5KP',
      'Sb4oeUXyy5IvSywh5hCvifjEM8Hzc1J/SnB9R3CyxajJN648vlTRe/o3e3Yyn+vgaRmwtvB1A6Dfe/7lDsD8NuiHu/AEjE7+',
      '121cjrdz4qjYce77dP6DDN3qxiGrKGl7f2X7/1d2Oy/e3ezuDX2e2uQwfNXTM3+X/d916F1ith/93cxwRLI7pwuDM619VGad',
      'iNn2k4956Q+kSHaWzwUAAA==',
    ].join(''),
    'base64',
  ),
)
