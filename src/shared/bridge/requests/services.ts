// Requests about the user's services, their workspaces and what is done in their pages.
import * as v from 'valibot';
import { AddServiceInputSchema, InstanceIdSchema, MAX_SERVICES, ServicePatchSchema } from '../../services/service';
import { MAX_WORKSPACES, WorkspaceIdSchema } from '../../services/workspace';
import { noArguments, oneService, type RequestArguments, text, trimmedText } from './argument-rules';

const workspaceEntries = {
  name: trimmedText(1, 64),
  icon: v.optional(text(1, 64)),
  color: v.optional(v.pipe(v.string(), v.regex(/^#[0-9a-f]{6}$/i))),
};
export const WorkspaceInputSchema = v.strictObject(workspaceEntries);
export const WorkspacePatchSchema = v.strictObject({
  ...workspaceEntries,
  name: v.optional(workspaceEntries.name),
  muted: v.optional(v.boolean()),
});
export const ActivateOptionsSchema = v.strictObject({ transition: v.optional(v.boolean()) });

const oneDownload = v.strictTuple([text(1, 64)]);

export const serviceArguments = {
  'services:catalog': noArguments,
  'services:list': noArguments,
  'services:states': noArguments,
  'services:active': noArguments,
  'services:add': v.strictTuple([AddServiceInputSchema]),
  'services:update': v.strictTuple([InstanceIdSchema, ServicePatchSchema]),
  'services:remove': v.strictTuple([InstanceIdSchema, v.strictObject({ clearData: v.boolean() })]),
  'services:reorder': v.strictTuple([v.pipe(v.array(InstanceIdSchema), v.maxLength(MAX_SERVICES))]),
  /** Null leaves no service active. */
  'services:activate': v.strictTuple([v.nullable(InstanceIdSchema), v.optional(ActivateOptionsSchema)]),
  'services:reload': oneService,
  'services:goBack': oneService,
  'services:goForward': oneService,
  'services:goHome': oneService,
  'services:hibernate': oneService,
  'services:wake': oneService,
  'services:openDevTools': oneService,
  'services:clearData': oneService,
  'services:openCurrentExternal': oneService,
  'services:prewarm': oneService,
  'services:sessionInfo': oneService,

  'workspaces:list': noArguments,
  'workspaces:add': v.strictTuple([WorkspaceInputSchema]),
  'workspaces:update': v.strictTuple([WorkspaceIdSchema, WorkspacePatchSchema]),
  'workspaces:remove': v.strictTuple([
    WorkspaceIdSchema,
    v.strictObject({ moveServicesTo: v.nullable(WorkspaceIdSchema) }),
  ]),
  'workspaces:reorder': v.strictTuple([v.pipe(v.array(WorkspaceIdSchema), v.maxLength(MAX_WORKSPACES))]),
  /** Null shows the services of all workspaces. */
  'workspaces:activate': v.strictTuple([v.nullable(WorkspaceIdSchema)]),

  /** Whether something of the page covers the service now, and how the service should look behind it. */
  'view:setOverlay': v.strictTuple([v.boolean(), v.optional(v.picklist(['plain', 'blur']))]),
  'view:switchSnapshot': noArguments,
  'view:switchTargetSnapshot': noArguments,
  /** "cap": the switch was ended because it took too long. */
  'view:switchDone': v.strictTuple([v.boolean(), v.optional(v.literal('cap'))]),

  'find:start': v.strictTuple([
    text(1, 1_000),
    v.partial(v.strictObject({ forward: v.boolean(), findNext: v.boolean(), matchCase: v.boolean() })),
  ]),
  'find:stop': v.strictTuple([v.picklist(['clearSelection', 'keepSelection', 'activateSelection'])]),

  'downloads:list': noArguments,
  'downloads:clear': noArguments,
  'downloads:open': oneDownload,
  'downloads:showInFolder': oneDownload,
  'downloads:cancel': oneDownload,
} satisfies RequestArguments<'services' | 'workspaces' | 'view' | 'find' | 'downloads'>;
