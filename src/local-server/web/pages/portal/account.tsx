// The account's name, address and language.
import { cn } from '../../../../ui/kit/controls/class-names';
import { FIELD_CLASS } from '../../../../ui/kit/controls/text-input';
import type { Visitor } from '../../contract';
import { Field, Form } from '../parts/form';
import { CARD, Column } from '../parts/page';
import { ask } from '../server';
import { texts } from '../texts/texts';

export const Account = ({ visitor: { account } }: { visitor: Visitor }) => (
  <Column title={texts.nav.account}>
    <div className={cn(CARD, 'p-5')}>
      <Form
        submitLabel={texts.account.save}
        onSubmit={(values) => ask('account', values).then(() => location.reload())}
      >
        <Field label={texts.common.name} name="name" defaultValue={account.name} maxLength={100} />
        <Field label={texts.common.email} name="email" type="email" defaultValue={account.email} />
        <label className="flex flex-col gap-1.5 font-medium">
          {texts.account.language}
          <select name="locale" defaultValue={account.locale} className={cn(FIELD_CLASS, 'h-9 px-2 font-normal')}>
            <option value="en">English</option>
            <option value="id">Bahasa Indonesia</option>
          </select>
        </label>
      </Form>
    </div>
  </Column>
);
