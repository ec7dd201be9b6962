// All that the engine asks of MLS (RFC 9420). What came from outside and does not hold answers null. It uses inner files
// of its library, whose version is pinned for that.
import * as mls from 'ts-mls';
import { ratchetTreeFromExtension } from 'ts-mls/groupInfo.js';
import { decodeKeyPackage, encodeKeyPackage, makeKeyPackageRef, verifyKeyPackage } from 'ts-mls/keyPackage.js';
import { verifyLeafNodeSignatureKeyPackage } from 'ts-mls/leafNode.js';
import { unprotectPrivateMessage } from 'ts-mls/messageProtection.js';
import { decryptGroupInfo, decryptGroupSecrets } from 'ts-mls/welcome.js';
import * as v from 'valibot';
import { attempt, attemptAsync } from '../../../shared/base/attempt';
import { fromJson } from '../../../shared/chat/relay-protocol';
import { type Certificate, CertificateSchema, isCertified } from '../identity/certificates';
import type { Device } from '../identity/own-device';

export type GroupState = mls.ClientState;
/** A device in a group. */
export type Leaf = Certificate & { index: number };
export type KeyPackage = mls.KeyPackage;
/** As it is kept: in base64, without the device's own key. */
export type OwnKeyPackage = { ref: string; data: string; initKey: string; leafKey: string };
export type Opened = { state: GroupState; sender: Leaf; text: string | null; removedIndex: number | null };

const SUITE = 'MLS_128_DHKEMX25519_AES128GCM_SHA256_Ed25519';
// Extensions of our own, from the range for private use.
const CHARTER = 0xf0_01;
const GREETING = 0xf0_02;
const CAPABILITIES: mls.Capabilities = {
  versions: ['mls10'],
  ciphersuites: [SUITE],
  extensions: [CHARTER],
  proposals: [],
  credentials: ['basic'],
};

let loadedSuite: Promise<mls.CiphersuiteImpl> | undefined;
const suite = () => (loadedSuite ??= mls.getCiphersuiteImpl(mls.getCiphersuiteFromName(SUITE)));

/** A copy: the library takes `slice` for one, which on a `Buffer` it is not. */
const toBytes = (text: string, encoding: BufferEncoding) => new Uint8Array(Buffer.from(text, encoding));
const toText = (bytes: Uint8Array, encoding: BufferEncoding) => Buffer.from(bytes).toString(encoding);
const encode = (content: mls.MlsMessageContent) =>
  toText(mls.encodeMlsMessage({ version: 'mls10', ...content }), 'base64');
const decode = (data: string) =>
  attempt(
    () => mls.decodeMlsMessage(toBytes(data, 'base64'), 0)?.[0],
    () => undefined,
  );
const extension = (extensionType: number, value: object) => ({
  extensionType,
  extensionData: toBytes(JSON.stringify(value), 'utf8'),
});

function textIn(extensions: mls.Extension[], type: number) {
  const found = extensions.find(({ extensionType }) => extensionType === type);
  return found ? toText(found.extensionData, 'utf8') : '';
}

const CertificateText = fromJson(CertificateSchema);

function readCredential(credential: mls.Credential) {
  const read = v.safeParse(
    CertificateText,
    credential.credentialType === 'basic' && toText(credential.identity, 'utf8'),
  );
  return read.success ? read.output : null;
}

function checkCredential(credential: mls.Credential, signatureKey: Uint8Array) {
  const certificate = readCredential(credential);
  return certificate?.deviceKey === toText(signatureKey, 'hex') && isCertified(certificate) ? certificate : null;
}

/** Left to itself, the library accepts every credential. */
const clientConfig: mls.ClientConfig = {
  keyRetentionConfig: mls.defaultKeyRetentionConfig,
  lifetimeConfig: mls.defaultLifetimeConfig,
  keyPackageEqualityConfig: mls.defaultKeyPackageEqualityConfig,
  paddingConfig: mls.defaultPaddingConfig,
  authService: { validateCredential: async (credential, key) => checkCredential(credential, key) !== null },
};

/** The relay takes nothing for an epoch that is over, so its keys can go at once. */
const withoutPast = (state: GroupState): GroupState => ({ ...state, historicalReceiverData: new Map() });

export const encodeState = mls.encodeGroupState;
export const decodeState = (bytes: Uint8Array): GroupState => ({
  ...mls.decodeGroupState(new Uint8Array(bytes), 0)![0],
  clientConfig,
});
export const epochOf = (state: GroupState) => Number(state.groupContext.epoch);

export function epochIn(data: string) {
  const message = decode(data);
  if (message?.wireformat === 'mls_public_message') return Number(message.publicMessage.content.epoch);
  return message?.wireformat === 'mls_private_message' ? Number(message.privateMessage.epoch) : null;
}

type Tree = Pick<GroupState, 'ratchetTree'>;

function leafAt({ ratchetTree }: Tree, index: number): Leaf | null {
  const node = ratchetTree[index * 2];
  return node?.nodeType === 'leaf' ? { ...readCredential(node.leaf.credential)!, index } : null;
}

export const leavesOf = (state: Tree) =>
  state.ratchetTree.flatMap((_, node) => (node % 2 === 0 && leafAt(state, node / 2)) || []);

async function generate({ certificate, keys }: Device) {
  const credential = { credentialType: 'basic', identity: toBytes(JSON.stringify(certificate), 'utf8') } as const;
  const signing = { signKey: toBytes(keys.privateKey, 'hex'), publicKey: toBytes(keys.publicKey, 'hex') };
  return mls.generateKeyPackageWithKey(credential, CAPABILITIES, mls.defaultLifetime, [], signing, await suite());
}

export async function makeKeyPackage(device: Device): Promise<OwnKeyPackage> {
  const { publicPackage, privatePackage } = await generate(device);
  return {
    ref: toText(await makeKeyPackageRef(publicPackage, (await suite()).hash), 'base64'),
    data: toText(encodeKeyPackage(publicPackage), 'base64'),
    initKey: toText(privatePackage.initPrivateKey, 'base64'),
    leafKey: toText(privatePackage.hpkePrivateKey, 'base64'),
  };
}

export const readKeyPackage = (data: string) =>
  attemptAsync(
    async () => {
      const [keyPackage] = decodeKeyPackage(toBytes(data, 'base64'), 0)!;
      const { leafNode } = keyPackage;
      const { signature } = await suite();
      const certificate = checkCredential(leafNode.credential, leafNode.signaturePublicKey);
      const isSigned =
        (await verifyKeyPackage(keyPackage, signature)) &&
        (await verifyLeafNodeSignatureKeyPackage(leafNode, signature));
      return certificate && isSigned ? { keyPackage, certificate } : null;
    },
    () => null,
  );

/** The charter is part of the group's context: all members have the same, or they cannot read each other. */
export async function foundGroup(id: string, device: Device, charter: object) {
  const { publicPackage, privatePackage } = await generate(device);
  return mls.createGroup(
    toBytes(id, 'hex'),
    publicPackage,
    privatePackage,
    [extension(CHARTER, charter)],
    await suite(),
    clientConfig,
  );
}

/** The greeting is for those who are added. Null when somebody's key package or leaf is not fit for it. */
export const makeCommit = (state: GroupState, add: KeyPackage[], remove: Leaf[], greeting: object) =>
  attemptAsync(
    async () => {
      const extraProposals = [
        ...remove.map(({ index }): mls.Proposal => ({ proposalType: 'remove', remove: { removed: index } })),
        ...add.map((keyPackage): mls.Proposal => ({ proposalType: 'add', add: { keyPackage } })),
      ];
      const options = {
        extraProposals,
        ratchetTreeExtension: true,
        groupInfoExtensions: [extension(GREETING, greeting)],
      };
      const { newState, commit, welcome } = await mls.createCommit({ state, cipherSuite: await suite() }, options);
      return {
        state: withoutPast(newState),
        data: encode(commit),
        welcome: welcome ? encode({ wireformat: 'mls_welcome', welcome }) : null,
      };
    },
    () => null,
  );

export function refsIn(data: string) {
  const message = decode(data);
  return message?.wireformat === 'mls_welcome'
    ? message.welcome.secrets.map(({ newMember }) => toText(newMember, 'base64'))
    : [];
}

/** The index of the leaf that signed it. On joining the library checks the signature, but does not tell whose it is. */
async function signerOf(welcome: mls.Welcome, own: OwnKeyPackage) {
  const cipher = await suite();
  const initKey = await cipher.hpke.importPrivateKey(toBytes(own.initKey, 'base64'));
  const secrets = await decryptGroupSecrets(initKey, toBytes(own.ref, 'base64'), welcome, cipher.hpke);
  const noPsk = new Uint8Array(cipher.kdf.size);
  return (await decryptGroupInfo(welcome, secrets!.joinerSecret, noPsk, cipher))!.signer;
}

export const joinGroup = (data: string, own: OwnKeyPackage, device: Device) =>
  attemptAsync(
    async () => {
      const { welcome } = decode(data) as mls.MlsWelcome;
      const [keyPackage] = decodeKeyPackage(toBytes(own.data, 'base64'), 0)!;
      const secrets = {
        initPrivateKey: toBytes(own.initKey, 'base64'),
        hpkePrivateKey: toBytes(own.leafKey, 'base64'),
        signaturePrivateKey: toBytes(device.keys.privateKey, 'hex'),
      };
      const [state, extensions] = await mls.joinGroupWithExtensions(
        welcome,
        keyPackage,
        secrets,
        mls.emptyPskIndex,
        await suite(),
        undefined,
        undefined,
        clientConfig,
      );
      const { groupId, extensions: context } = state.groupContext;
      return {
        state,
        id: toText(groupId, 'hex'),
        inviter: leafAt(state, await signerOf(welcome, own))!,
        charter: textIn(context, CHARTER),
        greeting: textIn(extensions, GREETING),
      };
    },
    () => null,
  );

/** Only members commit, and only adds and removes. `state` is null when this device is among the removed. */
export const applyCommit = (
  state: GroupState,
  data: string,
  isAllowed: (committer: Leaf, removed: Leaf[]) => boolean,
) =>
  attemptAsync(
    async () => {
      let committer = null as Leaf | null;
      let removed: Leaf[] = [];
      const judge: mls.IncomingMessageCallback = (incoming) => {
        if (incoming.kind !== 'commit' || incoming.senderLeafIndex === undefined) return 'reject';
        const proposals = incoming.proposals.map(({ proposal }) => proposal);
        if (proposals.some(({ proposalType }) => proposalType !== 'add' && proposalType !== 'remove')) return 'reject';
        committer = leafAt(state, incoming.senderLeafIndex);
        removed = proposals.flatMap((proposal) =>
          proposal.proposalType === 'remove' ? [leafAt(state, proposal.remove.removed)!] : [],
        );
        return committer && isAllowed(committer, removed) ? 'accept' : 'reject';
      };
      const { privateMessage } = decode(data) as mls.MlsPrivateMessage;
      const result = await mls.processPrivateMessage(state, privateMessage, mls.emptyPskIndex, await suite(), judge);
      if (result.kind !== 'newState' || result.actionTaken !== 'accept' || !committer) return null;
      if (result.newState.groupActiveState.kind !== 'active') return { state: null, committer, removed };
      // A commit brings its sender's leaf anew, and could bring another name in it.
      if (leafAt(result.newState, committer.index)?.signature !== committer.signature) return null;
      return { state: withoutPast(result.newState), committer, removed };
    },
    () => null,
  );

/** Signed by this member: whoever comes back by it can tell who has shown the way. */
export const makeWayBack = async (state: GroupState) =>
  encode({
    wireformat: 'mls_group_info',
    groupInfo: await mls.createGroupInfoWithExternalPubAndRatchetTree(state, [], await suite()),
  });

/** The device leaves its old leaf, whose keys it has lost, and takes a new one. */
export const comeBack = (wayBack: string, device: Device) =>
  attemptAsync(
    async () => {
      const { groupInfo } = decode(wayBack) as mls.MlsGroupInfo;
      const { groupId, epoch, extensions } = groupInfo.groupContext;
      const before = { ratchetTree: ratchetTreeFromExtension(groupInfo)! };
      if (!leavesOf(before).some(({ deviceKey }) => deviceKey === device.keys.publicKey)) return null;
      const { publicPackage, privatePackage } = await generate(device);
      const { newState, publicMessage } = await mls.joinGroupExternal(
        groupInfo,
        publicPackage,
        privatePackage,
        true,
        await suite(),
        undefined,
        clientConfig,
      );
      return {
        id: toText(groupId, 'hex'),
        epoch: Number(epoch),
        state: newState,
        data: encode({ wireformat: 'mls_public_message', publicMessage }),
        wayBack: await makeWayBack(newState),
        guide: leafAt(before, groupInfo.signer)!,
        charter: textIn(extensions, CHARTER),
      };
    },
    () => null,
  );

/** A member has come back: one leaf goes, and the same device gets another. */
export const applyComeback = (state: GroupState, data: string) =>
  attemptAsync(
    async () => {
      let former = null as Leaf | null;
      const judge: mls.IncomingMessageCallback = (incoming) => {
        if (incoming.kind !== 'commit' || incoming.senderLeafIndex !== undefined) return 'reject';
        for (const { proposal } of incoming.proposals)
          if (proposal.proposalType === 'remove') former = leafAt(state, proposal.remove.removed);
          else if (proposal.proposalType !== 'external_init') return 'reject';
        return former ? 'accept' : 'reject';
      };
      const { publicMessage } = decode(data) as mls.MlsPublicMessage;
      const result = await mls.processPublicMessage(state, publicMessage, mls.emptyPskIndex, await suite(), judge);
      if (result.actionTaken !== 'accept') return null;
      // Certified alike, the new leaf has the same key, and with that key the commit was signed.
      const committer = leavesOf(result.newState).find(({ signature }) => signature === former?.signature);
      return committer && former ? { state: withoutPast(result.newState), committer, removed: [former] } : null;
    },
    () => null,
  );

export async function encrypt(state: GroupState, text: string) {
  const { newState, privateMessage } = await mls.createApplicationMessage(state, toBytes(text, 'utf8'), await suite());
  return { state: newState, data: encode({ wireformat: 'mls_private_message', privateMessage }) };
}

/** Nobody can commit their own removal. */
export async function proposeOwnRemoval(state: GroupState) {
  const proposal = { proposalType: 'remove', remove: { removed: state.privatePath.leafIndex } } as const;
  return encode((await mls.createProposal(state, false, proposal, await suite())).message);
}

/** A message or a proposal. Not by `processPrivateMessage`, which does not tell whose signature it checked. */
export const decrypt = (state: GroupState, data: string) =>
  attemptAsync(
    async (): Promise<Opened | null> => {
      const { privateMessage } = decode(data) as mls.MlsPrivateMessage;
      const { keySchedule, secretTree, ratchetTree, groupContext } = state;
      const {
        tree,
        content: { content },
      } = await unprotectPrivateMessage(
        keySchedule.senderDataSecret,
        privateMessage,
        secretTree,
        ratchetTree,
        groupContext,
        clientConfig.keyRetentionConfig,
        await suite(),
      );
      const sender = content.sender.senderType === 'member' ? leafAt(state, content.sender.leafIndex) : null;
      const proposal = content.contentType === 'proposal' ? content.proposal : null;
      return (
        sender && {
          state: { ...state, secretTree: tree },
          sender,
          text: content.contentType === 'application' ? toText(content.applicationData, 'utf8') : null,
          removedIndex: proposal?.proposalType === 'remove' ? proposal.remove.removed : null,
        }
      );
    },
    // Its key was used before. The library has no other way of saying so.
    (error) => ((error as Error).message === 'Desired gen in the past' ? ('repeat' as const) : null),
  );
