// A field for a password, with a button that shows it.
import { Eye, EyeOff } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { useTranslator } from '../../texts/ui-translator';
import { Button } from './button';
import { TextInput } from './text-input';

export function SecretInput(props: ComponentProps<'input'>) {
  const { t } = useTranslator();
  const [isShown, setIsShown] = useState(false);
  return (
    <div className="relative">
      <TextInput type={isShown ? 'text' : 'password'} autoComplete="off" className="pr-9" {...props} />
      <Button
        variant="ghost"
        size="icon-xs"
        tabIndex={-1}
        className="absolute inset-y-0 right-1.5 my-auto"
        aria-pressed={isShown}
        aria-label={t(isShown ? 'settings.form.hide' : 'settings.form.show')}
        onClick={() => setIsShown(!isShown)}
      >
        {isShown ? <EyeOff aria-hidden /> : <Eye aria-hidden />}
      </Button>
    </div>
  );
}
