// The short text of a notice, with the longer one behind an "i".
import { InfoTip } from '../../../../kit/controls/info-tip';

export const Explained = ({ text, info }: { text: string; info: string }) => (
  <p>
    {text} <InfoTip label={text} content={info} className="-my-1 align-middle" />
  </p>
);
