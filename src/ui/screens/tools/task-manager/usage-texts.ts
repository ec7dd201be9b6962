// How much of the processor and of the memory something uses.
import { formatByteCount } from '../../../logic/formatters/byte-sizes';
import type { Dictionary } from '../../../texts/id/dictionary';
import type { Translator } from '../../../texts/translator';

export const formatCpu = ({ num }: Translator<Dictionary>, percent: number) => `${num(Math.round(percent * 10) / 10)}%`;

export const formatMemory = ({ lang }: Translator<Dictionary>, megabytes: number) =>
  formatByteCount(megabytes * 1_024 * 1_024, lang);
