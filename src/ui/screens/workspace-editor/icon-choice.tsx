// An icon for the workspace: a drawn one, or an emoji.
import { ToggleGroup } from 'radix-ui';
import { type ReactNode, useId, useState } from 'react';
import { ToggleRoot } from '../../kit/controls/arrow-groups';
import { SegmentedControl } from '../../kit/controls/segmented-control';
import { TextInput } from '../../kit/controls/text-input';
import { WORKSPACE_EMOJIS, WORKSPACE_ICON_NAMES, WorkspaceIcon } from '../../kit/icons/workspace-icons';
import { isWorkspaceIconName } from '../../logic/model/workspace-look';
import { useTranslator } from '../../texts/ui-translator';
import { firstGrapheme } from './workspace-rules';

/**
 * `icon` is one string for both kinds, either the name of a drawn icon or an emoji. `color` only
 * fills the tile of the chosen icon.
 */
export type IconChoiceProps = {
  icon: string;
  color: string;
  onChange: (icon: string) => void;
  /** What is wrong with the icon. */
  problem: string | undefined;
};

/**
 * Shows one of two grids, and below the emoji grid a field for an emoji that is not in it. All
 * three report through the same onChange, so the last choice wins whichever tab it came from.
 * Neither the grids nor the field pass on an empty value, so an icon can be replaced here but not
 * removed.
 */
export function IconChoice({ icon, color, onChange, problem }: IconChoiceProps) {
  const { t } = useTranslator();
  // Opens on the tab that fits the current icon. The value is only read at the first render: a
  // later change of `icon` does not switch the tab, and switching the tab does not touch the icon.
  const [tab, setTab] = useState<'icons' | 'emoji'>(isWorkspaceIconName(icon) ? 'icons' : 'emoji');
  const labelId = useId();
  const problemId = useId();
  // What both grids share; only their options differ.
  const grid = { icon, color, onChange, labelId };
  return (
    <section>
      <div className="mb-2 flex items-center justify-between">
        <h3 id={labelId} className="font-medium text-body-sm">
          {t('workspaces.editor.icon')}
        </h3>
        <SegmentedControl
          size="sm"
          label={t('workspaces.editor.icon')}
          value={tab}
          onChange={setTab}
          options={[
            { value: 'icons', label: t('workspaces.editor.icons') },
            { value: 'emoji', label: t('workspaces.editor.emoji') },
          ]}
        />
      </div>
      {tab === 'icons' ? (
        <IconGrid
          {...grid}
          options={WORKSPACE_ICON_NAMES.map((name) => {
            // The bare name serves as the title on hover, while the aria-label puts the same name
            // into a phrase.
            const label = t(`workspaces.icons.${name}`);
            return { icon: name, title: label, label: t('workspaces.editor.pick', { name: label }) };
          })}
        />
      ) : (
        <>
          <IconGrid {...grid} options={WORKSPACE_EMOJIS.map((emoji) => ({ icon: emoji, label: emoji }))} />
          <OtherEmoji onChange={onChange} problemId={problem && problemId} />
        </>
      )}
      {problem && (
        <p id={problemId} role="alert" className="mt-1.5 text-caption text-danger">
          {problem}
        </p>
      )}
    </section>
  );
}

/**
 * `title` is optional because the emoji options leave it out. `labelId` points to the heading in
 * IconChoice, which names whichever grid is shown.
 */
type IconGridProps = Pick<IconChoiceProps, 'icon' | 'color' | 'onChange'> & {
  options: ReadonlyArray<{ icon: string; label: string; title?: string }>;
  labelId: string;
};

/** One stop for the Tab key; the arrow keys go from icon to icon. */
const IconGrid = ({ icon, color, onChange, options, labelId }: IconGridProps): ReactNode => (
  <ToggleRoot
    type="single"
    value={icon}
    onValueChange={(next) => next && onChange(next)}
    aria-labelledby={labelId}
    className="-mx-2 grid grid-cols-[repeat(auto-fill,36px)] justify-between gap-1.5"
  >
    {options.map((option) => (
      <ToggleGroup.Item
        key={option.icon}
        value={option.icon}
        aria-label={option.label}
        title={option.title}
        className="flex size-9 items-center justify-center rounded-md text-[36px] text-muted transition-colors duration-150 hover:bg-hover hover:text-foreground data-[state=on]:text-white"
        style={option.icon === icon ? { background: color } : undefined}
      >
        <WorkspaceIcon icon={option.icon} />
      </ToggleGroup.Item>
    ))}
  </ToggleRoot>
);

/**
 * The text is the field's own state and starts empty, even when the current icon is an emoji. It
 * is lost when the user changes to the other tab, since that unmounts the field, but the icon
 * already reported stays. An undefined problemId means that there is nothing to complain about.
 */
function OtherEmoji({ onChange, problemId }: { onChange: (emoji: string) => void; problemId: string | undefined }) {
  const { t } = useTranslator();
  const [text, setText] = useState('');
  const id = useId();

  // Cuts the input down to its first visible character, so the field never holds more than one:
  // '🚀🌿' becomes '🚀', and 'Abc' becomes 'A'.
  function change(typed: string) {
    const emoji = firstGrapheme(typed);
    setText(emoji);
    // Emptying the field keeps the icon chosen before. An 'A' is still reported, since it is
    // validateWorkspace that refuses it, and the message comes back as `problem`.
    if (emoji !== '' && !isWorkspaceIconName(emoji)) onChange(emoji);
  }

  return (
    <div className="mt-3 flex items-center gap-3">
      <label htmlFor={id} className="text-caption text-muted">
        {t('workspaces.editor.customEmoji')}
      </label>
      <TextInput
        id={id}
        value={text}
        placeholder={t('workspaces.editor.customEmojiPlaceholder')}
        aria-invalid={problemId !== undefined}
        aria-describedby={problemId}
        onFocus={(event) => event.target.select()} // the next emoji replaces this one
        onChange={(event) => change(event.target.value)}
        className="h-8 w-44"
      />
    </div>
  );
}
