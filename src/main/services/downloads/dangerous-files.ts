// The kinds of files that can start a program, change the system or read local files when they are opened. They are
// never saved without a question, and never opened from here.
const DANGEROUS_EXTENSIONS = new Set(
  `
  exe msi bat cmd ps1 vbs js jse wsf hta lnk scr pif com cpl jar appimage desktop sh run dmg pkg reg app deb rpm msix
  msixbundle appx appxbundle msp vbe wsh psm1 scf command workflow scpt url website webloc library-ms search-ms
  searchconnector-ms settingcontent-ms appref-ms application xbap appinstaller jnlp shb shs xnk chm hlp hpj cnt msc mmc
  msh msh1 msh2 mshxml msh1xml msh2xml ps1xml ps2 ps2xml psc1 psc2 iso img vhd vhdx inf cab diagcab mst msu ocx dll sys
  drv cpi efi grp ins isp its local manifest mof ops pcd prf prg rgs theme themepack vsmacros vsw xrm-ms gadget wsc sct
  ws ade adp bas crt der csh ksh mad maf mag mam maq mar mas mat mau mav maw mda mdb mde mdt mdw mdz plg pst vb py pyc
  pyo pyw pyz pyzw pl rb docm dotm xlsm xltm xlam xla xll pptm potm ppam ppsm sldm htm html xht xhtml shtm shtml mht
  mhtml svg svgz
  `
    .trim()
    .split(/\s+/),
);

export function isDangerousExtension(fileName: string): boolean {
  const name = fileName.trim();
  const dot = name.lastIndexOf('.');
  return dot > 0 && DANGEROUS_EXTENSIONS.has(name.slice(dot + 1).toLowerCase());
}
