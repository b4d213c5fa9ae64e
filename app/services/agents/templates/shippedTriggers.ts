import { getStringHash } from '../../utils/getStringHash.ts';
import type { AgentTrigger } from '../triggers/AgentTrigger.ts';

/** Of the triggers of each of the app's agents, in all versions. None may go: somebody has stored it. */
const SHIPPED = new Set(
  `qyxm810g1 q488fz5ijb 2a3lwt6yg0w 9b3jnz2j7q eyb8u654dt zg6adjle8j 1gnshbhxzww 1rmwbeyp935 6yirpozo3j r2y79xj5oy
  xxxywpuikr 176ar4cvmk 22acnb6b4vh 1xhmugte5va 1hquq4yl5gn 1pfgz6k511d rrsri67gh9 1f6kyago3xs 1e1d77j3h8o
  1c9tpcpxmi6 gya3xkpl0n 18vc89wr6m2 26qfxzd3s73 1c5ec69m8zt 5wr97o1df8 2bityhod9lr 1x2lp2ao00e 1za5msjcbqj
  97ccyr0o2o 1twrb69yt4d jle7fo70e1 a6bgugx28s 1jegc7v5ux8 hpo4qscayd 5lub8ubapn 1sja2pbqkc3 u7ddwseaa3
  2eon2i9ldxf h80hkeu988 mh14hxq66c 1bpvckuteht 21xtnz59s2q 13xx0j8ipvp zrbr57cikl 3f042o9zxm 2dx3mvesbh1
  sl4kfzdxmg 2e453kuk6me i9s81cuf9k 212k7xlsnj0 2dn8dlwhqbk 1iyibhhzi8x 13cx5jzshjs 15etsyn9xk7 mxroj316ao
  2chcquynht8 2b3hgn8b7yo kjbbbja7kh 520ggwitaf 1ih3l00230d 1vhun0d1tsv 14yi15oxq1e 1ydftiva2ox salw916u2g
  1r5m8f3shzp 150e7e3h6dp 11v8wyblbkq fjvm3xslsi 1dmlle0zr9f 1kp1zjcb96l bonvl96yzz 1syvgx4fth8 xvs53182ac
  199hxouhkyj 170tq3f863v 1srgvql56y4 n4arzlgpfx 12t07r8zyj8 d45hkzd5c7 12593xpcaic 1vbh3m7v0cn 2a0pzmebpfq
  1n3uc784mwv 1ct4kvw0565 1xku04f7pt2 1rkehb1kvdy 29cjb9lk869 pblpqa0ejq`.split(/\s+/),
);

export const hashOfTriggers = (triggers: readonly AgentTrigger[]): string =>
  getStringHash(JSON.stringify(triggers)).toString(36);

/** Whether triggers are as the app shipped them once, and not the user's own. */
export const wereShipped = (triggers: readonly AgentTrigger[]): boolean => SHIPPED.has(hashOfTriggers(triggers));
